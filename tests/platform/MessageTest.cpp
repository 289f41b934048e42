#include "platform/Message.h"
#include "platform/MessageWindow.h"

#include <gmock/gmock.h>

#include <thread>

using namespace platform;
using testing::ElementsAre;

namespace {

std::vector<Message> TakeAll() {
    std::vector<Message> taken;
    while (auto next = TakeMessage()) taken.push_back(*next);
    return taken;
}

constexpr uint32_t kPosted = message::User + 5;

TEST(MessageQueue, ReturnsQuitAfterAllPostedMessages) {
    PostQuitMessage(7);
    PostMessage(1, kPosted, 11, -12);
    PostMessage(2, kPosted);
    EXPECT_THAT(TakeAll(),
                ElementsAre(Message{1, kPosted, 11, -12}, Message{2, kPosted}, Message{0, message::Quit, 7}));
    EXPECT_EQ(TakeMessage(), std::nullopt);
}

TEST(MessageWindow, ReceivesItsMessagesAndDropsPendingOnes) {
    std::vector<Message> received;
    const WindowHandle window = CreateMessageWindow([&](const Message &message) { received.push_back(message); });
    PostMessage(window, kPosted, 1, -2);
    PostMessage(0, kPosted);
    PostMessage(window, kPosted, 3);
    DispatchMessage(*TakeMessage());
    EXPECT_THAT(DestroyMessageWindow(window), ElementsAre(Message{window, kPosted, 3}));
    EXPECT_THAT(TakeAll(), ElementsAre(Message{0, kPosted}));
    DispatchMessage({window, kPosted});
    EXPECT_THAT(received, ElementsAre(Message{window, kPosted, 1, -2}));
}

TEST(MessageQueue, MergesConsecutiveMouseMoves) {
    PostMessage(1, message::MouseMove, 0, PackWords(1, 1));
    PostMessage(1, kPosted);
    PostMessage(1, message::MouseMove, 0, PackWords(2, 2));
    PostMessage(1, message::LeftButtonDown, heldbits::Left, PackWords(2, 2));
    PostMessage(1, message::MouseMove, heldbits::Left, PackWords(3, 3));
    PostMessage(1, message::MouseMove, heldbits::Left, PackWords(4, 4));
    PostMessage(2, message::MouseMove, heldbits::Left, PackWords(5, 5));
    EXPECT_THAT(TakeAll(), ElementsAre(Message{1, message::MouseMove, 0, PackWords(2, 2)}, Message{1, kPosted},
                                       Message{1, message::LeftButtonDown, heldbits::Left, PackWords(2, 2)},
                                       Message{1, message::MouseMove, heldbits::Left, PackWords(4, 4)},
                                       Message{2, message::MouseMove, heldbits::Left, PackWords(5, 5)}));
}

TEST(MessageQueue, WaitEndsWithAMessageFromAnotherThread) {
    std::thread poster([] {
        std::this_thread::sleep_for(std::chrono::milliseconds(20));
        PostMessage(3, kPosted);
    });
    WaitMessage();
    EXPECT_EQ(TakeMessage(), (Message{3, kPosted}));
    poster.join();
}

} // namespace
