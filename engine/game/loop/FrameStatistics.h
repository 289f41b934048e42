#pragma once

namespace kivo::game {

// How many frames a second the game steps and draws, taken over windows of about a second.
class FrameStatistics {
public:
    void Start();
    // At the beginning of a logic frame: closes the window once it holds `frameRate` of them.
    void BeginLogicFrame(int frameRate);
    void CountLogicFrame() { ++logicFrames_; }
    void CountRenderedFrame() { ++renderedFrames_; }

    // Of the last whole window.
    float GetLogicRate() const { return logicRate_; }
    float GetRenderRate() const { return renderRate_; }
    // Hands both to the profiler's counters.
    void Report() const;

private:
    double begin_ = 0; // ms
    int logicFrames_ = 0;
    int renderedFrames_ = 0;
    float logicRate_ = 0;
    float renderRate_ = 0;
};

} // namespace kivo::game
