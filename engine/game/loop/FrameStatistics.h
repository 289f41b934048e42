#pragma once

namespace kivo::game {

// How many frames a second the game steps and draws, taken over windows of about a second.
class FrameStatistics {
public:
    struct Window {
        int logicFrames = 0, renderedFrames = 0;
        float logicRate = 0, renderRate = 0;
    };

    void Start();
    // At the beginning of a logic frame: closes the window once it holds `frameRate` of them, and says so.
    bool BeginLogicFrame(int frameRate);
    void CountLogicFrame() { ++logicFrames_; }
    void CountRenderedFrame() { ++renderedFrames_; }

    // Of the last whole window.
    const Window &GetLastWindow() const { return last_; }
    float GetLogicRate() const { return last_.logicRate; }
    float GetRenderRate() const { return last_.renderRate; }
    // Hands both rates to the profiler's counters.
    void Report() const;

private:
    double begin_ = 0; // ms
    int logicFrames_ = 0;
    int renderedFrames_ = 0;
    Window last_;
};

} // namespace kivo::game
