/*
 * Gives scripts extra members with fewer parameters for a fixed list of methods. SHORTER wraps one
 * method in a generic lambda, Add reads the parameter types off the method pointer, AddShorter
 * tries each smaller number of arguments, and Shorter builds a core::Member for each number that
 * compiles. TypeManager then gets these under the method's own name. Which calls exist is settled
 * at compile time; at run time AddAll only builds the lists and hands them over.
 */
#include "hotfix/ShorterCalls.h"

#include <tuple>

#include "app/AudioManager.h"
#include "app/LanguageLogic.h"
#include "engine/layout/Layout.h"
#include "hotfix/ScriptManager.h"
#include "resource/DownloadManager.h"
#include "resource/ResourceManager.h"
#include "script/host/TypeManager.h"
#include "services/ItemData.h"
#include "services/RewardInformation.h"
#include "ui/UIManager.h"

namespace HotFix {

namespace {

using Members = std::vector<core::Member>;

// `Call` calls the method with whatever it is given.
template <class C, class Call, class... Given>
core::Member Shorter(const char* name, bool isStatic) {
    using namespace core::detail;
    using R = std::invoke_result_t<Call, C*, Given...>;
    core::Member member{
        .name = name, .what = core::Member::Method, .isStatic = isStatic, .type = &core::TypeOf<Stored<R>>};
    member.parameters = {parametersOf<Given...>, sizeof...(Given)};
    // This lambda captures nothing, and Call{} makes the wrapper anew from its type, which C++20
    // permits for a lambda without captures. So the member needs no object from SHORTER, whose
    // block has ended by the time of a call.
    member.call = [](void* object, [[maybe_unused]] void* const* arguments, [[maybe_unused]] void* result) {
        C* const self = object ? SelfOf<C>(object) : nullptr;
        [&]<std::size_t... I>(std::index_sequence<I...>) {
            if constexpr (std::is_void_v<R>) {
                Call{}(self, Pass<Given>(arguments[I])...);
            } else {
                Keep<R>(result, Call{}(self, Pass<Given>(arguments[I])...));
            }
        }
        (std::index_sequence_for<Given...>{});
    };
    return member;
}

// A pointer to a method does not tell which parameters have default values, but a shorter call compiles only with them.
template <class C, class Call, class... A>
void AddShorter(Members& members, const char* name, bool isStatic) {
    const auto add = [&]<std::size_t... I>(std::index_sequence<I...>) {
        using All = std::tuple<std::type_identity<A>...>;
        if constexpr (std::is_invocable_v<Call, C*, typename std::tuple_element_t<I, All>::type...>)
            members.push_back(Shorter<C, Call, typename std::tuple_element_t<I, All>::type...>(name, isStatic));
    };
    // Count runs from 0 to one less than the number of parameters, so the full call is not added
    // here. For f(int a, int b, int c = 0) the counts 0, 1 and 2 are tried, and only 2 compiles
    // and adds a member. A method without parameters adds none.
    [&]<std::size_t... Count>(std::index_sequence<Count...>) { (add(std::make_index_sequence<Count>{}), ...); }
    (std::index_sequence_for<A...>{});
}

// B can differ from C: for an inherited method, &C::method points into the base class, but the
// member has to belong to C.
template <class C, class Call, class B, class R, class... A>
void Add(Members& members, const char* name, Call, R (B::*)(A...)) {
    AddShorter<C, Call, A...>(members, name, false);
}
template <class C, class Call, class B, class R, class... A>
void Add(Members& members, const char* name, Call, R (B::*)(A...) const) {
    AddShorter<C, Call, A...>(members, name, false);
}
template <class C, class Call, class R, class... A>
void Add(Members& members, const char* name, Call, R (*)(A...)) {
    AddShorter<C, Call, A...>(members, name, true);
}

// The decltype in the return type lets std::is_invocable_v answer false for too few arguments;
// with a deduced type the body would be compiled and the build would stop. The method must not be
// overloaded, or Add cannot tell which pointer is meant.
#define SHORTER(C, method)                                                                                         \
    {                                                                                                              \
        const auto call = [](auto* self,                                                                           \
                             auto&&... given) -> decltype(self->method(std::forward<decltype(given)>(given)...)) { \
            return self->method(std::forward<decltype(given)>(given)...);                                          \
        };                                                                                                         \
        Members members;                                                                                           \
        Add<C>(members, #method, call, &C::method);                                                                \
        Quelba::TypeManager::AddMembers(C::StaticType(), members);                                                 \
    }

bool AddAll() {
    SHORTER(LanguageLogic, GetText)
    SHORTER(AudioManager, PlaySound)
    SHORTER(engine::AudioSource, Play)
    SHORTER(engine::AudioSource, Stop)
    SHORTER(ItemData, GetPropSprite)
    SHORTER(Quelba::ScriptManager, Execute)

    SHORTER(UI::UIManager, OpenPanel_Notice)
    SHORTER(UI::UIManager, OpenPanel_Waitting)
    SHORTER(UI::UIManager, OpenPanel_WaittingWhite)
    SHORTER(UI::UIManager, ClosePanel_Waitting)
    SHORTER(UI::UIManager, ClosePanel_WaittingWhite)
    SHORTER(UI::UIManager, OpenPanel_Reward)
    SHORTER(UI::UIManager, OpenPanel_RewardWithEffect)

    SHORTER(Resource::ResourceManager, LoadTextRes)
    SHORTER(Resource::ResourceManager, LoadSpriteAtlasRes)
    SHORTER(Resource::ResourceManager, LoadAudio)
    SHORTER(Resource::ResourceManager, LoadSound)
    SHORTER(Resource::ResourceManager, LoadMusic)
    SHORTER(Resource::ResourceManager, LoadUIRes)
    SHORTER(Resource::ResourceManager, LoadPrefabRes)
    SHORTER(Resource::ResourceManager, LoadEffectRes)
    SHORTER(Resource::DownloadManager, AddDownloadItemByUrl)
    return true;
}

}  // namespace

// The static is initialised at the first call, and once even if several threads come together;
// AddAll returns a bool just to have a value for it.
void AddShorterCalls() { [[maybe_unused]] static const bool added = AddAll(); }

}  // namespace HotFix
