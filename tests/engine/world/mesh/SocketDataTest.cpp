/*
 * Reads sockets from short XML texts and checks how the version changes the meaning of the same
 * text, and how the list of bound objects is edited. Describe condenses a socket into one line, so
 * that a single comparison covers the paths, flags, references and the animation.
 */
#include "engine/world/mesh/SocketData.h"
#include "engine/utils/xml/XmlDoc.h"
#include "engine/world/track/TrackData.h"
#include "tests/support/CapturedLog.h"

#include <gmock/gmock.h>

namespace kivo::world {
namespace {

utils::XmlDoc Parse(const std::string &text) {
    utils::XmlDoc document;
    EXPECT_TRUE(document.LoadFromMemory(text));
    return document;
}

SocketData Read(const std::string &text, int version) {
    SocketData socket;
    socket.Read(Parse(text), version);
    return socket;
}

// Returns the path, with '+' if the socket is active, and then the socket that it refers to.
std::string Describe(const SocketData &socket) {
    std::string text;
    // The cast prints a missing reference as -1. "a.sfx--1" is thus an inactive object without a
    // reference, and "a.sfx-2" an inactive one that refers to socket 2.
    for (const SocketObjectData &object : socket.boundObjects)
        text += object.path + (object.active ? '+' : '-') + std::to_string(int16_t(object.refSocketIdx)) + ' ';
    return text + (socket.mustShow ? "shown " : "hidden ") + socket.animationName;
}

// Version 1 takes the one file of the BoundObject element, version 2 its named children. Up to
// version 2 MustShow is ignored, and a socket with an animation is hidden. Version 3 reads
// MustShow and drops the animation, and version 4 adds the references.
TEST(SocketData, ReadsAllVersions) {
    const std::string text = R"(
        <Socket MustShow="true"><BoundObject ObjectFile="old.gim" AnimationName="wave">
            <A Name="a.sfx" flags="0" RefSocketIdx="2"/><Nameless/><B Name="b:c" Active="true" flags="0"/>
        </BoundObject></Socket>)";
    EXPECT_EQ(Describe(Read(text, 1)), "old.gim+-1 hidden wave");
    EXPECT_EQ(Describe(Read(text, 2)), "a.sfx--1 b:c+-1 hidden wave");
    EXPECT_EQ(Describe(Read(text, 3)), "a.sfx--1 b:c+-1 shown ");
    EXPECT_EQ(Describe(Read(text, 4)), "a.sfx-2 b:c+-1 shown ");
    EXPECT_EQ(Describe(Read("<S MustShow='false'><BoundObject ObjectFile='x.gim'/></S>", 1)), "x.gim+-1 shown ");
}

TEST(SocketData, ReadsPositionAndTrack) {
    const SocketData socket = Read(R"(
        <Socket Name="Hand" BoneName="Arm L" BindType="3" MatrixToBone="1,0,0,0,0,1,0,0,0,0,1,0,4,5,6,1">
            <Track Loop="false" SyncToMorph="true"><TrackKeys><K Time="0"/><K Time="250"/></TrackKeys></Track>
        </Socket>)",
                                   1);
    // The bone name is converted to lower case, the socket name is not.
    EXPECT_EQ(socket.name + '/' + socket.boneName, "Hand/arm l");
    EXPECT_EQ(socket.bindType, 3u);
    EXPECT_EQ(socket.matrixToBone.GetRow(3), (math3d::Vector3{4, 5, 6}));
    ASSERT_TRUE(socket.track);
    EXPECT_EQ(socket.track->GetLength(), 250);
    EXPECT_TRUE(socket.syncToMorph && !socket.track->settings.loop);
    // A track without keys is left out.
    EXPECT_FALSE(Read("<Socket><Track><TrackKeys/></Track></Socket>", 1).track);
}

TEST(SocketData, AddsSetsAndRemovesObjects) {
    tests::CapturedLog log;
    SocketData socket;
    // Setting index 1 of an empty socket also creates index 0, which holds no object.
    socket.SetBoundObject(1, "fire.SFX", false);
    EXPECT_FALSE(socket.GetBoundObject(0));
    EXPECT_EQ(socket.GetBoundObject(1)->GetKind(), SocketObjectData::Kind::Sfx);
    EXPECT_FALSE(socket.HasOtherBoundObjects());

    socket.MergeBoundObjects(
        Parse("<S><BoundObject><A Name='fire.SFX'/><B Name='a:b' RefSocketIdx='1'/></BoundObject></S>"));
    socket.RemoveBoundObject(0);
    // After the removal, index 0 is fire.SFX. The empty path is refused with a warning, and the
    // old path stays. Merging has not added fire.SFX a second time.
    socket.SetBoundObject(0, "", true);
    EXPECT_EQ(Describe(socket), "fire.SFX+-1 a:b+1 shown ");
    EXPECT_TRUE(log.Has("invalid file path for socket object"));
    EXPECT_TRUE(socket.HasOtherBoundObjects());
}

} // namespace
} // namespace kivo::world
