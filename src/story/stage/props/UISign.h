#pragma once

// An icon or a picture that hangs over the place, under the characters, while the story goes on. It stays until
// ZelGameUILogic closes it.

#include <string>
#include <vector>

#include "engine/ui/Image.h"
#include "engine/ui/Label.h"
#include "ui/kel/KelBillboard.h"

class UISign : public engine::Component {
    CLASS_TYPE(UISign)
    CLASS_FIELDS((std::vector<engine::Ref<engine::SceneObject>>, views),    // of the icon, of the picture
                 (std::vector<engine::Ref<engine::RectTransform>>, rects),  // what is placed in each
                 (engine::Ref<engine::Graphic>, mask), (engine::Ref<KelBillboard>, billboard),
                 (engine::Ref<engine::Label>, txt_icon), (engine::Ref<engine::Image>, img_icon, img_picture))

public:
    float duration = 1;  // seconds for which a sign in the middle lets no tap through
    std::vector<engine::Vec2> position{{0, 0}, {0, 350}, {0, 350}};
    std::vector<engine::Vec3> scale{{1.5f, 1.5f, 1}, {1, 1, 1}};

    void Show(const std::string& kind, const std::string& path, int preset);  // kind: "icon" or "picture"
    // path: "lantern&THE*CAPTION". Preset 0: large, in the middle; 1: small, higher up.
    void ShowIcon(const std::string& path, int preset);
    // Presets 0 and 1: in the middle; 2 and 3: higher up. It slides forwards for an odd one, else backwards.
    void ShowPicture(const std::string& path, int preset);

    void OpenRaycast() { mask->touch = true; }
    void ShutRaycast() { mask->touch = false; }
    void SetActive(bool show) { Owner().SetActive(show); }
    void SetActive(int view);

private:
    engine::RoutineId shutting = 0;
};
