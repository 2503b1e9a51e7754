#pragma once

#include <QIODevice>
#include <algorithm>

// The body of a POST as a sequential device. Qt resends a request whose connection closes without an answer,
// though the server may have acted on it; this body can't be rewound, so the request fails instead.
class PostedBody : public QIODevice {
public:
    explicit PostedBody(const QByteArray &body) : body_(body) { open(ReadOnly | Unbuffered); }

    qint64 size() const override { return body_.size(); }
    bool reset() override { return false; }

protected:
    qint64 readData(char *data, qint64 most) override {
        const auto part = QByteArrayView(body_).sliced(pos()).first(std::min(most, size() - pos()));
        std::copy(part.begin(), part.end(), data);
        return part.size();
    }
    qint64 writeData(const char *, qint64) override { return -1; }

private:
    const QByteArray body_;
};
