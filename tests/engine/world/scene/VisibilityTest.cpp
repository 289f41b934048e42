// Several users hide and fade the same objects. Checks the resulting pixels.

#include "engine/render/material/IMaterialGroup.h"
#include "engine/world/scene/IObjectGroup.h"
#include "engine/world/trigger/ISceneTrigger.h"
#include "tests/support/world/SceneStage.h"

#include <random>

namespace kivo::tests {
namespace {

using namespace world;
using math3d::Vector3;

class VisibilityTest : public SceneStage {
protected:
    // Waits until all fades and changes of the level of detail have ended.
    void Settle() {
        Show();
        for (int i = 0; i < 60; ++i) Wait(50);
        Show();
    }
    IObjectGroup &Group(const char *name) const { return *scene->GetObjectGroup(name, true); }
    // Creates a trigger around x = 100. While the player is inside, it fades the object or group with this name.
    void AddTrigger(const char *target) {
        ISceneTrigger &trigger = *scene->CreateTrigger();
        trigger.SetTransform({{100, 0, 0}, {1, 1, 1}});
        trigger.AddEvent(TriggerEventKind::Visibility)->target = target;
    }
};

// Several users hide or fade an object, and stop again in any order. The result must depend only on those that are
// active.
TEST_F(VisibilityTest, EachUserHidesAndFadesIndependently) {
    Add("white.gim", {0, 0, 4.1f});
    AddTrigger("pane");
    std::mt19937 random(1);
    const struct {
        const char *name;
        uint32_t mode, alpha;
    } looks[] = {{"opaque", 1, 255}, {"cut", 3, 255}, {"glass", 2, 100}};
    for (const auto &[name, mode, alpha] : looks) {
        MaterialFile paint = Paint(kRed);
        paint.mode = mode;
        paint.states = {{"AlphaVal", alpha}, {"AlphaRef", 128u}};
        Model &bearer = Add("blue.gim", {-5, 0, 4});
        Model &pane = *Model::Of(world.CreateModel(Save(name, ModelFile::Of(Shape::Square(), paint)).c_str()));
        pane.SetName(common::SharedString("pane"));
        bearer.GetSpaceNode()->AddChild(&pane, false)->SetPosition({5, 0, 0});
        for (const char *group : {"props", "autohide"}) Group(group).AddObject(&pane);

        const float faded = 100 / 255.f, tinted = mode == 2 ? 0.5f : 1; // only glass has its own alpha
        const struct {
            std::function<void(bool)> set;
            float leaves;
        } owners[] = {
            // If both the model's own visibility and its group's are set, the last call wins.
            {[&](bool on) {
                 if (random() % 2)
                     pane.SetVisible(!on);
                 else
                     Group("props").SetProperty(IObjectGroup::kVisibility, !on);
             },
             0},
            {[&](bool on) { bearer.SetVisible(!on); }, 0},
            {[&](bool on) { pane.SetLodConfig(-1, on ? 1 : -1); }, 0},
            {[&](bool on) {
                 scene->UpdateTriggerPosition({on ? 100.f : 0, 0, 0});
             },
             0},
            {[&](bool on) {
                 scene->HideModes({0, 0, on ? 9.f : 1.f}, {.minAlpha = 100});
             },
             faded},
            {[&](bool on) { pane.GetMaterialGroup().GetController(1)->SetAlpha(on ? 0.5f : 1); }, tinted},
            {[&](bool on) { pane.GetMaterialGroup().GetController(2)->SetAlpha(on ? 0.5f : 1); }, tinted},
        };
        bool isAtIt[std::size(owners)] = {};
        std::string story;
        for (int round = 0; round < 60; ++round) {
            const size_t who = random() % std::size(owners);
            // Users end more often than they start, so that the object is visible most of the time.
            isAtIt[who] = !isAtIt[who] && random() % 3 == 0;
            owners[who].set(isAtIt[who]);
            story += std::to_string(who) + (isAtIt[who] ? "+ " : "- ");
            if (random() % 2) continue; // sometimes make the next change in the middle of a fade
            Settle();
            float left = float(alpha) / 255;
            for (size_t i = 0; i < std::size(owners); ++i) left *= isAtIt[i] ? owners[i].leaves : 1;
            const auto behind = uint32_t(std::lround(255 * (1 - left)));
            ASSERT_EQ(Show().At(64, 32), Rgb(0xFF0000 | behind << 8 | behind, 3)) << name << ": " << story;
        }
        for (const auto &owner : owners) owner.set(false);
        SafeReleaseWithChildren(bearer);
    }
}

TEST_F(VisibilityTest, AttachedObjectsShareTheVisibility) {
    const auto carry = [&](Model &bearer, const char *file, float x) -> Model & {
        Model &model = *Model::Of(world.CreateModel(file));
        bearer.GetSpaceNode()->AddChild(&model, false)->SetPosition({x, 0, 0});
        return model;
    };
    Model &hero = Add("red.gim", Cell(0));
    hero.SetVisible(false);
    Model &sword = carry(hero, "green.gim", 2), &sheathed = carry(hero, "blue.gim", 4);
    Model &gem = carry(sword, "white.gim", 4);
    sheathed.SetVisible(false);
    EXPECT_EQ(Row(), "........");
    hero.SetVisible(true);
    EXPECT_EQ(Row(), "rg.w....");
    sword.GetSpaceNode()->SetInheritFlags(Inherit::kDefault & ~Inherit::kVisible);
    hero.SetVisible(false);
    EXPECT_EQ(Row(), ".g.w....");
    sword.GetSpaceNode()->SetInheritFlags(Inherit::kDefault);
    EXPECT_EQ(Row(), "........");

    hero.SetVisible(true);
    hero.SetOpacity(this, 0.5f);
    sword.SetOpacity(this, 0.5f); // the user has faded both, but its opacity counts only once
    const Picture faded = Show();
    for (const auto &[x, color] : {std::pair(8u, 0x800000u), {24u, 0x8000u}, {56u, 0x808080u}})
        EXPECT_EQ(faded.At(x, 8), Rgb(color, 3));
    gem.GetSpaceNode()->RemoveFromParent();
    scene->AddObject(&gem);
    gem.GetSpaceNode()->SetPosition(Cell(7));
    EXPECT_EQ(Show().At(120, 8), Rgb(kWhite));
}

TEST_F(VisibilityTest, LevelsOfDetailDoNotChangeTheVisibility) {
    Model &tower = Add("red.gim", Cell(0));
    tower.SetLodModel("green.gim");
    tower.SetLodConfig(2, 10);
    Settle();
    EXPECT_EQ(Row(), "g.......");
    tower.SetVisible(false);
    EXPECT_EQ(Row(), "........");
    tower.SetLodConfig(9, 10);
    Settle();
    EXPECT_EQ(Row(), "........");
    tower.SetLodConfig(2, 10);
    Settle();
    tower.SetVisible(true);
    tower.SetOpacity(this, 0.5f);
    EXPECT_EQ(Show().At(8, 8), Rgb(0x8000, 3));
    tower.SetLodConfig(-1, -1);
    EXPECT_EQ(Show().At(8, 8), Rgb(0x800000, 3));
}

TEST_F(VisibilityTest, LowDetailModelsReceiveShadowsLikeTheirModel) {
    Model &tower = Add("red.gim", Cell(0));
    tower.SetReceiveShadow(true);
    tower.SetLodModel("green.gim");
    const Model &coarse = *Model::Of(tower.GetSpaceNode()->FindChild("LOD1")->GetObject());
    EXPECT_TRUE(coarse.IsReceiveShadow());
    tower.SetReceiveShadow(false);
    EXPECT_FALSE(coarse.IsReceiveShadow());
}

// The boxes of two triggers can overlap, and a model can join the group while the group is hidden.
TEST_F(VisibilityTest, AGroupStaysHiddenUntilAllTriggersEnd) {
    Group("roof").AddObject(&Add("red.gim", Cell(0)));
    AddTrigger("roof"), AddTrigger("roof");
    Transform next = scene->GetTrigger(1)->GetTransform();
    next.position.x += 0.75f;
    scene->GetTrigger(1)->SetTransform(next);
    const auto rowAt = [&](float x) {
        scene->UpdateTriggerPosition({x, 0, 0});
        Settle();
        return Row();
    };
    EXPECT_EQ(rowAt(100.4f), "........");
    EXPECT_EQ(rowAt(101), "........");
    Group("roof").AddObject(&Add("green.gim", Cell(1)));
    EXPECT_EQ(Row(), "........");
    EXPECT_EQ(rowAt(102), "rg......");
}

} // namespace
} // namespace kivo::tests
