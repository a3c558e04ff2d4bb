// What a long task tells the info display about itself.
#pragma once

#include <cstdint>
#include <string>

namespace AM_DisplayInfo {

// The task's thread writes while the GUI thread reads: every operation is safe on any thread.
// AM_Message_InfoProgress hands it over.
class Progress {
public:
    virtual ~Progress() = default;

    virtual void report(std::string text) = 0;
    // Of the current item, from 0 to 100; below 0 there is none to tell.
    virtual void setProgress(float percent) = 0;
    virtual void markDone() = 0;
    // Asks the task to end early.
    virtual void cancel() = 0;
    // The item in work counts from 1; both are 0 without items.
    virtual void setIndex(uint32_t index) = 0;
    virtual void setTotal(uint32_t total) = 0;

    // A copy, made under the implementation's own lock.
    virtual std::string getMessage() const = 0;
    virtual float getProgress() const = 0;
    virtual bool isDone() const = 0;
    virtual bool isCancelled() const = 0;
    virtual uint32_t getIndex() const = 0;
    virtual uint32_t getTotal() const = 0;
};

}  // namespace AM_DisplayInfo
