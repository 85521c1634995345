#include "preview/trials/SmallTrials.h"

#include "core/Log.h"
#include "hotfix/ScriptManager.h"
#include "sdk/Adsdk.h"
#include "services/books/RecommendBookLogic.h"

void TestJSScriptMono::OnStart() { Quelba::ScriptManager::instance->Init(); }

std::vector<std::string> GTestMono::bookList = {"lantern-quarter", "a-crown-for-the-undertow",
                                                "alder-street-after-dark"};

void GTestMono::TestChangeBook() {
    if (bookList.empty()) return;
    const std::size_t index = static_cast<std::size_t>(m_CurrentIndex) % bookList.size();
    m_CurrentIndex = static_cast<int>((index + 1) % bookList.size());
    const std::string& id = bookList[index];
    if (const engine::SceneObject* text = Owner().Child("Text")) text->Get<engine::Label>()->SetText(id);
    core::Log::Info("TestChangeBook: {}", id);
    RecommendBookLogic::testBookId = id;
}

void SCView::OnCreate() {
    scroll->onValueChanged = [](int index, const core::Any& item) {
        core::Log::Warning("{} : {}", index, item.ToText());
    };
    btn_front->onClick.Add(scroll.Get(), &InfiniteLoopScroll::Front);
    btn_back->onClick.Add(scroll.Get(), &InfiniteLoopScroll::Back);
}

void ZelTestMono::SetTexture2D(engine::TextureRef tex2d) {
    if (image) image->SetSprite(tex2d ? engine::Sprite::Whole(std::move(tex2d)) : nullptr);
}

void UIVideoTest::OnCreate() {
    btn_close->onClick.Add(this, [this] {
        Adsdk::instance->PlayOver();
        Owner().Destroy();
    });
}

CLASS_MEMBERS(TestJSScriptMono, engine::Component)
CLASS_MEMBERS(GTestMono, engine::Component, bookList, m_CurrentIndex, TestChangeBook)
CLASS_MEMBERS(SCView, engine::Component)
CLASS_MEMBERS(SCTest, InfiniteLoopItem)
CLASS_MEMBERS(ZelTestMono, engine::Component, image, rawImage, SetTexture2D)
CLASS_MEMBERS(UIVideoTest, engine::Component)
