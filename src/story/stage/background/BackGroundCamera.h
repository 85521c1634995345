#pragma once

// The owners of the two background views. A view fills its camera's rectangle: the screen, or the picture of a video
// call.

#include <memory>
#include <string>

#include "engine/scene/SceneObject.h"

namespace engine {
class Image;
struct View;
}  // namespace engine
class BackGroundMono;

class BackGroundCamera : public engine::Component {
    CLASS_TYPE(BackGroundCamera)

public:
    std::string backGroundGo = "BackGroundStage";  // the layout of its view
    engine::Ref<BackGroundMono> backGroundMono;

    void Init();             // finds or makes the view
    BackGroundMono* Open();  // shows it, without a place yet; null when its layout is missing

protected:
    virtual const char* ViewName() const { return "BGMain"; }
    void OnResize() override;
};

class BackGroundCamera2 : public BackGroundCamera {
    CLASS_TYPE(BackGroundCamera2)

public:
    BackGroundCamera2();
    ~BackGroundCamera2() override;

    void SetRawImage(engine::Image* image);  // its view is drawn only there; null: nowhere
    void Close();                            // and gives its place back

protected:
    const char* ViewName() const override { return "BGTel"; }

private:
    std::unique_ptr<engine::View> m_Rt;
    engine::Ref<engine::Image> shownOn;
};
