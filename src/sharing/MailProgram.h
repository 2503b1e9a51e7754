#pragma once

#include "sharing/RaShare.h"

// Opens a new mail in the desktop's mail program, with the picture attached.
class MailProgram : public ShareClient {
public:
    void post(const RaShareModel &model, const Deferred<const QString &> &finished) override;
};
