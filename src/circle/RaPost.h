#pragma once

#include "online/models/RaModel.h"

// A post of the music circle, as far as this program knows its form.
class RaPost : public RaModel {
public:
    qint64 msg_id = 0;
    QString tweet; // its text

protected:
    Fields fields() override { return {{"msg_id", msg_id}, {"tweet", tweet}}; }
};
