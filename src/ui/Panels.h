#pragma once

// The functions in which each room adds the controllers of its panels.

#include "ui/InFront.h"
#include "ui/UIManager.h"

namespace UI {

// In place of table.Add, for a part of the story, which goes on below it. Below every other panel the story stands.
template <class Controller>
void AddToStory(PanelTable& table, EUIPanel panel) {
    table.Add<Controller>(panel);
    MakePartOfStory(panel);
}

// In place of table.Add, for a new panel. The values of EUIPanel are for those that scripts and servers know by a
// number; one more would have nearly the whole app compiled anew.
template <class Controller>
void AddByName(const std::string& panel) {
    UIManager::instance->SetController(panel, std::make_unique<Controller>());
}

void AddPanels(PanelTable& table);         // all of them
void AddPopUps(PanelTable& table);         // ui/popups/
void AddBookPanels(PanelTable& table);     // screens/library/book: into a book, and out of it
void AddHomePanels(PanelTable& table);     // screens/library/home/, discover/
void AddCommentPanels(PanelTable& table);  // screens/user/comments/
void AddStagePanels(PanelTable& table);    // story/stage/
void AddGiftPanels(PanelTable& table);     // screens/user/: mail, activities, invitations, the bag
void AddProfilePanels(PanelTable& table);  // screens/user/: the profile, settings, help
void AddStartPanels(PanelTable& table);    // screens/start/
void AddDevPanels(PanelTable& table);      // preview/

}  // namespace UI
