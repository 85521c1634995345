#pragma once

// Components that try one thing of the app each. The layouts in assets/layouts/dev place them, but for TestJSScriptMono
// and ZelTestMono, which only scripts still use.

#include <string>
#include <vector>

#include "engine/ui/Controls.h"
#include "engine/ui/Label.h"
#include "ui/lists/InfiniteLoopScroll.h"

// Starts the scripts' host.
class TestJSScriptMono : public engine::Component {
    CLASS_TYPE(TestJSScriptMono)

protected:
    void OnStart() override;
};

// Makes one book after the other the one that is advertised.
class GTestMono : public engine::Component {
    CLASS_TYPE(GTestMono)

public:
    static std::vector<std::string> bookList;
    static inline int m_CurrentIndex = 0;

    void TestChangeBook();
};

// A carousel of five numbers.
class SCView : public engine::Component {
    CLASS_TYPE(SCView)
    CLASS_FIELDS((engine::Ref<InfiniteLoopScroll>, scroll), (engine::Ref<engine::Button>, btn_front, btn_back))

protected:
    void OnCreate() override;
    void OnStart() override { scroll->Refresh({1, 2, 3, 4, 5}); }
};

class SCTest : public InfiniteLoopItem {
    CLASS_TYPE(SCTest)
    CLASS_FIELDS((engine::Ref<engine::Label>, txt_label))

public:
    void Refresh() override { txt_label->SetText(Source.ToText()); }
};

// Shows a whole texture.
class ZelTestMono : public engine::Component {
    CLASS_TYPE(ZelTestMono)

public:
    engine::Ref<engine::Image> image, rawImage;  // the engine has one kind of picture for both

    void SetTexture2D(engine::TextureRef tex2d);

protected:
    void OnCreate() override { rawImage = image = Get<engine::Image>(); }
};

// Stands in for a rewarded video.
class UIVideoTest : public engine::Component {
    CLASS_TYPE(UIVideoTest)
    CLASS_FIELDS((engine::Ref<engine::Button>, btn_close))

protected:
    void OnCreate() override;
};
