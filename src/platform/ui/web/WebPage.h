#pragma once

#include "platform/core/Deferred.h"

#include <QStringList>

// A page in the program that runs and draws web pages, which starts with the first page and ends some time
// after the last one. They talk in words, which web/Page.cpp knows; what the page says begins with one of its
// own, or with "gone" when the program has ended and "missing" when it can't run here.
//
// A page lives on until what was tapped in it has been answered. So there is another one who hears of its
// files, each of which is like a page with a number of its own.
class WebPage {
public:
    using Heard = Deferred<const QStringList &>;
    explicit WebPage(Heard heard, Heard files);
    explicit WebPage(Heard heard, int file);
    ~WebPage();
    WebPage(const WebPage &) = delete;
    WebPage &operator=(const WebPage &) = delete;

    void tell(const QStringList &words);

private:
    const int number_;
};
