#pragma once

// Reads a chapter as a patient person would: looks at what is shown, and touches it. It never calls the story.

#include <optional>
#include <string>
#include <vector>

#include "engine/platform/Driver.h"

class OviBranchOptionWidget;
class ZelJDNode;

class DrivenReader {
public:
    explicit DrivenReader(engine::Driver& driver) : driver(driver) {}

    std::vector<std::string> picks;    // keys of options
    std::optional<std::string> until;  // a node's key; without one, the end of the chapter

    void Read();  // throws with the reason when it cannot go on

private:
    bool Within(double seconds, const std::function<bool()>& holds);
    void AwaitEndScreens();
    void AwaitShowing(ZelJDNode& node);
    void CheckProgress();

    std::optional<engine::Vec2> Aim(ZelJDNode& node) const;
    std::optional<engine::Vec2> AimAtOption(ZelJDNode& choice) const;
    std::optional<engine::Vec2> AimAtPopUp() const;
    std::optional<engine::Vec2> Reachable(engine::SceneObject& object) const;
    std::optional<engine::Vec2> FirstButtonIn(engine::SceneObject& object) const;

    engine::Driver& driver;
    std::string lastSeen;                 // what the story was doing
    std::string lastNotice;               // since the story moved
    double lastChange = 0, boxSince = 0;  // app seconds
};
