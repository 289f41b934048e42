#pragma once

namespace kivo::game {

// Measures how many frames per second the game updates and draws, over windows of about a second.
class FrameStatistics {
public:
    struct Window {
        int logicFrames = 0, renderedFrames = 0;
        float logicRate = 0, renderRate = 0;
    };

    void Start();
    // Call at the beginning of each logic frame. Closes the window and returns true when it has `frameRate` logic
    // frames.
    bool BeginLogicFrame(int frameRate);
    void CountLogicFrame() { ++logicFrames_; }
    void CountRenderedFrame() { ++renderedFrames_; }

    // The last complete window.
    const Window &GetLastWindow() const { return last_; }
    float GetLogicRate() const { return last_.logicRate; }
    float GetRenderRate() const { return last_.renderRate; }
    // Passes both rates to the profiler's counters.
    void Report() const;

private:
    double begin_ = 0; // ms
    int logicFrames_ = 0;
    int renderedFrames_ = 0;
    Window last_;
};

} // namespace kivo::game
