// What the editor's core knows of the receiver that installs dropped soundsets.
#pragma once

#include "AM_View/transfer/AM_DragDrop.h"

// Owned by the GUI manager. It takes all events of its drag, and stays until its job has ended.
class iArchiveReceiver : public AM_DragDrop::Receiver {
public:
    virtual bool isJobRunning() const = 0;
};
