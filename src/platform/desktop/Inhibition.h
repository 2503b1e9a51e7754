#pragma once

#include <QObject>
#include <QVariant>

// A wish that the desktop leave something undone which it does while nobody touches the machine. The first
// service that takes the wish keeps it, also when this program is killed in between: then it ends there.
class Inhibition : public QObject {
public:
    struct Service {
        const char *name;
        const char *path;
        const char *interface;
        const char *end;        // the method that ends a wish by its cookie; null: a file handle's end does
        QVariantList arguments; // of "Inhibit"
    };

    explicit Inhibition(QList<Service> services) : services_(std::move(services)) {}
    ~Inhibition() override { want(false); }

    void want(bool isWanted);

private:
    void ask(qsizetype place);

    const QList<Service> services_;
    QVariant wish_; // a cookie or a file handle
    const Service *keeper_ = nullptr;
    bool isWanted_ = false;
    bool isAsking_ = false;
};
