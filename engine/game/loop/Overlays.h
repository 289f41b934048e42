#pragma once

#include "engine/game/loop/ChartPainter.h"

#include <algorithm>
#include <optional>

namespace kivo::render {
class ISceneContext;
struct TextItem;
} // namespace kivo::render

namespace kivo::game {

class FrameStatistics;
class IGame;

// What the game itself writes over its picture: two lines of statistics, and the charts.
class Overlays {
public:
    struct Line {
        // Outside of any screen, but sums do not overflow.
        static constexpr int kFarthest = 1'000'000;

        void Show(bool shown, int x, int y);

        bool isShown;
        int x, y;
        std::shared_ptr<render::TextItem> text;
    };

    Overlays();
    ~Overlays();

    // Overlays are only drawn between these two calls.
    void Start(render::IRenderer &renderer);
    void Stop();

    // Call when the statistics have closed a window, because the lines only change then.
    void WriteLines(const IGame &game, const FrameStatistics &statistics, bool countsFrames);
    // Call in each logic frame.
    void SampleCharts(int frame);
    // Queues the last render step of the frame. It is over everything else, and stays the current one.
    void Draw();

    Line renderInfo{true, 4, 10};
    Line cpuMemInfo{false, 4, 50};

private:
    bool CanDraw();
    [[gnu::format(printf, 3, 4)]] void Write(Line &line, const char *format, ...);

    render::IRenderer *renderer_ = nullptr;
    std::unique_ptr<render::ISceneContext> scene_;
    std::optional<ChartPainter> painter_;
    std::optional<bool> canDraw_;
};

} // namespace kivo::game
