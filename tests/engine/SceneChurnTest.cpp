/*
 * Puts a scene through random changes, made between frames and from inside component callbacks,
 * and checks after each frame that the tree is still consistent. Act picks one change by dice; the
 * callbacks it sets off reach Maybe, which may call Act again, so changes nest. Each Churn checks
 * the order of its own callbacks, while Check compares what the tree reports with values worked
 * out afresh. All of them share the dice, the list `all` and the switch `quiet`.
 */
#include <random>

#include "engine/EngineFixture.h"
#include "engine/ui/Canvas.h"
#include "engine/ui/LayoutGroup.h"

namespace engine {
namespace {

class Churn;
// Seeded anew for each seed of the test, so the seed in a failure's trace tells which run to
// repeat.
std::mt19937 dice;
// An entry turns null when its component is gone and stays in the list until it is erased.
std::vector<Ref<Churn>> all;
bool quiet = false;

int Roll(int sides) { return std::uniform_int_distribution<int>(0, sides - 1)(dice); }

// In any of its callbacks it makes, moves, switches or destroys others, itself included.
class Churn : public Component {
    CLASS_TYPE(Churn)

public:
    // std::exchange sets each flag and gives its old value, so a callback that comes twice, or out
    // of turn, is caught.
    bool created = false, running = false, destroyed = false;

    static void Act();
    static SceneObject& Grow(SceneObject* parent) {
        SceneObject& made = SceneObject::Create("x", parent);
        if (Roll(4) == 0) made.Add<ColumnGroup>().SetFitHeight(true);
        if (Roll(8) == 0) made.Add<Canvas>().ownOrder = true;
        all.push_back(made.Add<Churn>());
        return made;
    }

protected:
    void OnCreate() override {
        EXPECT_FALSE(std::exchange(created, true));
        Maybe();
    }
    void OnEnable() override {
        EXPECT_TRUE(created && !destroyed && Owner().Active());
        EXPECT_FALSE(std::exchange(running, true));
        Maybe();
        // Maybe may just have destroyed this component or switched its object off, so both are
        // asked again before the routine starts.
        if (Ref<Churn>(this) && Owner().Active()) Run(Wander());
    }
    void OnDisable() override {
        EXPECT_TRUE(std::exchange(running, false));
        Maybe();
    }
    void OnDestroy() override {
        EXPECT_TRUE(created && !running);
        EXPECT_FALSE(std::exchange(destroyed, true));
        Maybe();
    }
    void OnFrame(float) override { MustRun(); }
    void OnLateFrame(float) override { MustRun(); }
    void OnResize() override { MustRun(); }

private:
    void Maybe() {
        // Act can lead straight back here through other callbacks; the odds of one in six limit
        // how far such a chain runs.
        if (!quiet && Roll(6) == 0) Act();
    }
    void MustRun() {
        EXPECT_TRUE(running && !destroyed);
        Maybe();
    }
    Routine Wander() {
        for (;;) {
            co_await NextFrame{};
            // Nothing in the loop ends it, so the engine has to stop the routine once the object
            // is inactive.
            EXPECT_TRUE(Owner().Active());
            Maybe();
            After(0.01 * Roll(3), [this] { Maybe(); });
        }
    }
};
CLASS_MEMBERS(Churn, Component)

void Churn::Act() {
    Churn* one = all.empty() ? nullptr : all[Roll(static_cast<int>(all.size()))].Get();
    Churn* other = all.empty() ? nullptr : all[Roll(static_cast<int>(all.size()))].Get();
    // An empty list or a dead entry becomes a new object at the top, so the scene can start from
    // nothing.
    if (!one || !other) return static_cast<void>(Grow(nullptr));
    SceneObject& object = one->Owner();
    // Each case returns right after its change, because the callbacks it runs may have destroyed
    // `one`, `other` or both.
    switch (Roll(9)) {
        case 0:
        case 1:
            return static_cast<void>(Grow(&object));
        case 2:
            return object.SetActive(!object.ActiveSelf());
        case 3:
            return one->SetEnabled(!one->Enabled());
        case 4:
            return object.SetSiblingIndex(Roll(5) - 1);
        case 5:
            // Two times in three the object goes with all its children, otherwise only the
            // component.
            return Roll(3) ? object.Destroy() : one->Destroy();
        case 6:
            return object.Transform().SetSizeDelta({static_cast<float>(Roll(100)), 10});
        case 7:
            return object.Transform().SetAnchors({0, 0}, {static_cast<float>(Roll(2)), 1});
        default:
            try {
                object.SetParent(&other->Owner(), Roll(2));
            } catch (const std::logic_error&) {  // into its own part
            }
    }
}

// Whatever was known about the tree must be what a fresh look gives.
void Check(const SceneObject& object, bool active, std::size_t& count) {
    ++count;
    ASSERT_EQ(object.Active(), active);
    ASSERT_FALSE(object.Destroyed());
    const Affine place = object.Parent() ? object.Parent()->Transform().ToWorld() * object.Transform().ToParent()
                                         : object.Transform().ToParent();
    // Compared without tolerance: a remembered place must equal the fresh product exactly.
    ASSERT_EQ(object.Transform().ToWorld(), place);
    for (auto& child : object.Children()) {
        ASSERT_EQ(child->Parent(), &object);
        Check(*child, active && child->ActiveSelf(), count);
    }
}

TEST_F(EngineTest, SurvivesEveryChangeFromEveryCallback) {
    const std::size_t before = engine.scene.ObjectCount();
    for (unsigned seed = 1; seed <= 20; ++seed) {
        SCOPED_TRACE(seed);
        dice.seed(seed);
        for (int frame = 0; frame < 60; ++frame) {
            for (int i = 0; i < 20; ++i) Churn::Act();
            engine.Tick(0.02f);
            std::erase_if(all, [](auto& each) { return !each; });
            // Keeps the tree small enough to check in each frame. The list is cleaned after each
            // Destroy, as one may take a whole branch along and the next pick must not be null.
            while (all.size() > 300) {
                all[Roll(static_cast<int>(all.size()))]->Owner().Destroy();
                std::erase_if(all, [](auto& each) { return !each; });
            }
            engine.Tick(0.001f);
            std::size_t count = 0;
            Check(engine.scene.Root(), true, count);
            ASSERT_EQ(engine.scene.ObjectCount(), count);
            // An ASSERT inside Check leaves only Check, so the test has to stop here by itself.
            if (HasFailure()) return;
        }
        // Otherwise the callbacks of dying objects could make new ones, and the count below would
        // not come back to `before`.
        quiet = true;
        engine.scene.Root().DestroyChildren();
        quiet = false;
        engine.Tick(0.02f);
        ASSERT_EQ(engine.scene.ObjectCount(), before);
        // Dead entries left here would change what the dice pick for the next seed.
        all.clear();
    }
}

}  // namespace
}  // namespace engine
