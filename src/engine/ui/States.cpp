#include "engine/ui/States.h"

namespace engine {

CLASS_MEMBERS(States, Component, ACCESSOR(state, State, SetState))

void States::SetState(std::string value) {
    constexpr std::string_view kMark = "is-";
    state = std::move(value);
    // By index, because what is switched on may change the tree.
    const auto& children = Owner().Children();
    for (std::size_t i = 0; i < children.size(); ++i) {
        const std::string_view name = children[i]->name;
        if (name.starts_with(kMark)) children[i]->SetActive(name.substr(kMark.size()) == state);
    }
}

}  // namespace engine
