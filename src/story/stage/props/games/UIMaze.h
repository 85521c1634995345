#pragma once

// The map of a story. Places where the reader has been are clear, the others blurred; only the one to go to takes a
// tap. It then fills the screen, and its button lets the story go on. Folded away, the map is a thumbnail of that
// place.

#include <string>
#include <vector>

#include "engine/ui/Controls.h"
#include "ui/effects/SimpleAnimation.h"
#include "ui/touch/DoubleButton.h"

class ItemMaze : public engine::Component {
    CLASS_TYPE(ItemMaze)
    CLASS_FIELDS((std::vector<engine::Ref<engine::SceneObject>>, obj_status),  // open, current, locked
                 (engine::Ref<engine::Image>, img_icon), (engine::Ref<engine::Button>, btn_maze))

public:
    CLASS_ENUM(MazeStatus, NotOpened = 0, Current = 1, Opened = 2)

    bool blur = false;  // its picture can be blurred
    std::string key;    // its number
    core::Delegate<void(const std::string& key)> callBack;

    // An empty path, and a picture that is missing, leave the one that it has.
    void Refresh(const std::string& key, const std::string& path, bool blurred, bool click);
    void SetStatus(MazeStatus status);
    engine::SpriteRef GetSprite() const;
    void SetSprite(engine::SpriteRef sprite);
    void OnClick() { callBack(key); }
};

class UIMaze : public engine::Component {
    CLASS_TYPE(UIMaze)
    CLASS_FIELDS((std::vector<engine::Ref<SimpleAnimation>>, animations),          // of the whole, of the large picture
                 (std::vector<engine::Ref<engine::SceneObject>>, views, handles),  // by View; a handle is its guide
                 (engine::Ref<ItemMaze>, item_simple, item_detail), (std::vector<engine::Ref<ItemMaze>>, item_maze),
                 (engine::Ref<engine::RectTransform>, point), (engine::Ref<engine::Button>, btn_single),
                 (engine::Ref<DoubleButton>, btn_double))

public:
    std::vector<std::string> list{5}, res{4};  // for each place: "1" when it is open; its picture
    core::Delegate<void()> action;             // runs once, when the reader confirms
    bool animationLock = false;                // it is closing

    // `data` and `path` hold `list` and `res` with commas between; an empty one leaves what there is.
    void Init(int index, const std::string& data, const std::string& path, core::Delegate<void()> callback);
    void ShowSimple() { SetActiveViews(Simple); }
    void ShowDetail() { SetActiveViews(Detail); }
    void ShowMain() { SetActiveViews(Main); }
    void Close();

    void OnClickSimple(const std::string& key = {});
    void OnClickMaze(const std::string& key = {});
    void OnClickConfirm();
    void OnClickDetail();  // closes the large picture, and the map with it

protected:
    void OnCreate() override;

private:
    enum View { Simple, Detail, Main };
    void SetActiveViews(int view);
    void Enlarge(engine::Vec3 from, bool toConfirm);
    void Default();
};
