#pragma once

#include <QImage>
#include <memory>

// Two pictures in memory that another program draws. It shows one while the other is made.
class SharedPictures {
public:
    explicit SharedPictures(QSize size);

    QSize size() const { return size_; }
    QString path() const;             // by which the other program finds the memory
    QImage picture(int number) const; // stays good as long as anybody has it; 0 or 1

private:
    struct Memory;
    QSize size_;
    std::shared_ptr<Memory> memory_;
};
