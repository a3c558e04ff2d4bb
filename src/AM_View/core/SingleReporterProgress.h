// The progress of a task, which its thread writes and the info display reads.
#pragma once

#include "AM_View/core/AM_DisplayInfo.h"

#include <atomic>
#include <mutex>

namespace AM_DisplayInfo {

class SingleReporterProgress : public Progress {
public:
    void report(std::string text) override {
        const std::lock_guard lock(mutex_);
        message_ = std::move(text);
    }
    void setProgress(float percent) override { percent_ = percent; }
    void markDone() override { isDone_ = true; }
    void cancel() override { isCancelled_ = true; }
    void setIndex(uint32_t index) override { index_ = index; }
    void setTotal(uint32_t total) override { total_ = total; }

    std::string getMessage() const override {
        const std::lock_guard lock(mutex_);
        return message_;
    }
    float getProgress() const override { return percent_; }
    bool isDone() const override { return isDone_; }
    bool isCancelled() const override { return isCancelled_; }
    uint32_t getIndex() const override { return index_; }
    uint32_t getTotal() const override { return total_; }

private:
    mutable std::mutex mutex_;  // of the message
    std::string message_;
    std::atomic<float> percent_ = 0.0f;
    std::atomic<uint32_t> index_ = 0;
    std::atomic<uint32_t> total_ = 0;
    std::atomic<bool> isDone_ = false;
    std::atomic<bool> isCancelled_ = false;
};

}  // namespace AM_DisplayInfo
