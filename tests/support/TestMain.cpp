#include <cstdlib>

#include <gmock/gmock.h>

// The main function of all test programs. Also on a desktop, they open no windows, play no sounds, and use the same
// fonts as everywhere.
int main(int argc, char **argv) {
    for (const char *variable : {"SDL_VIDEODRIVER=offscreen", "SDL_AUDIODRIVER=dummy", KIVO_TEST_FONTS})
        putenv(const_cast<char *>(variable));
    testing::InitGoogleMock(&argc, argv);
    return RUN_ALL_TESTS();
}
