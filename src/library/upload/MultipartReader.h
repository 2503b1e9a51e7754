#pragma once

#include <QByteArray>
#include <QString>

namespace library {

// Takes the files out of a multipart form.
// Its bytes come in pieces of any size, and no file is ever held in memory.
class MultipartReader {
public:
    class Receiver {
    public:
        virtual void fileBegins(const QString &name) = 0; // as the sender names it
        virtual void fileGoesOn(QByteArrayView bytes) = 0;
        virtual void fileEnds() = 0; // the file is complete

    protected:
        ~Receiver() = default;
    };

    MultipartReader(const QByteArray &boundary, Receiver &receiver);

    void read(QByteArrayView bytes);

private:
    enum class Place { BeforeParts, AfterBoundary, Header, File, Field, End };

    bool readToBoundary();
    bool readAfterBoundary();
    bool readHeader();

    const QByteArray delimiter_;
    Receiver &receiver_;
    QByteArray buffer_ = "\r\n"; // what may still belong to a boundary; the first one has no line before it
    Place place_ = Place::BeforeParts;
};

// The file name in a part's "Content-Disposition" line; empty for a part that is no file.
[[nodiscard]] QString fileNameOfPart(const QByteArray &header);

} // namespace library
