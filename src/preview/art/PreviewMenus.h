/*
 * Splits the lists into a common base, which builds the rows and handles clicks, and subclasses
 * that say where the names come from and what a choice sets. The part menus stand apart from
 * these: a panel makes one for each part and has them all read their values again on UpdateUI.
 */
#pragma once

// What an artist chooses with: three lists of names, and a menu for each part of a character.

#include <string>
#include <vector>

#include "engine/layout/Layout.h"
#include "engine/ui/Controls.h"
#include "engine/ui/Label.h"
#include "engine/ui/ScrollView.h"

class NameListPanel : public engine::Component {
    CLASS_TYPE(NameListPanel)
    CLASS_FIELDS((engine::Ref<engine::ScrollView>, scrollRect), (engine::Ref<engine::SceneObject>, content),
                 (engine::Template, row))

public:
    // Has to be called again when the names change; the rows do not follow by themselves.
    // GamePreView does so for characters and scenes once a book is loaded.
    void RefreshList();

protected:
    // Asked anew at each refresh; the rows keep this order.
    virtual std::vector<std::string> Entries() const = 0;
    // Gets a string just as Entries gave it, while the list is still open.
    virtual void Select(const std::string& name) = 0;
};

class BookNameListPanel : public NameListPanel {
    CLASS_TYPE(BookNameListPanel)

protected:
    void OnEnable() override { RefreshList(); }  // the server's list comes some seconds after the start
    std::vector<std::string> Entries() const override;
    void Select(const std::string& name) override;
};

class CharacterNameListPanel : public NameListPanel {
    CLASS_TYPE(CharacterNameListPanel)

protected:
    std::vector<std::string> Entries() const override;
    void Select(const std::string& name) override;
};

class SceneNameListPanel : public NameListPanel {
    CLASS_TYPE(SceneNameListPanel)

protected:
    std::vector<std::string> Entries() const override;
    void Select(const std::string& name) override;
};

class CharacterPreViewSelectMenu : public engine::Component {
    CLASS_TYPE(CharacterPreViewSelectMenu)
    CLASS_FIELDS((engine::Ref<engine::Button>, leftBtn, rightBtn), (engine::Ref<engine::Label>, titleText, contentText))

public:
    // Serves as the title, as the key of the value and as the argument of the events. CreateMenu
    // sets it.
    std::string part;

    void UpdateUI();
    void OnClickLeft();
    void OnClickRight();
};

class CharacterPreViewSelectMenuPanel : public engine::Component {
    CLASS_TYPE(CharacterPreViewSelectMenuPanel)
    CLASS_FIELDS((engine::Ref<CharacterPreViewSelectMenu>, templateMenu))

public:
    void CreateMenu(const std::string& part);
    void UpdateUI();

protected:
    void OnStart() override;
};
