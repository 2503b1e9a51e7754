#pragma once

#include "library/lists/ListData.h"
#include "library/lists/ListNotification.h"
#include "screen-framework/NBaseListController.h"

// A table of something in the library, with its count below it. It is read when it is first shown, and in the
// background after each change; out of sight it only notes that it has to.
class LibraryListController : public NBaseListController {
public:
    void viewDidLoad() override;
    void initViewInfos() override; // reads ahead
    void viewWillAppear(bool animated) override;
    void viewDidDisappear(bool animated) override;
    void reloadViewWhenThemeChanged() override;

protected:
    using Reader = std::function<ListDataPtr()>; // for any thread
    virtual Reader reader() const = 0;
    virtual void show(const ListDataPtr &data) = 0; // never null
    virtual bool isChangedBy(const LibraryChange &change) const = 0;
    virtual void listChangedNotify(const LibraryChange &change);

    void reloadNow();
    void reloadSoon();

    // The hint stands in for a count of 0.
    void showCount(const char *formatKey, int count, const QString &hintWhenEmpty = {});
    NavigationItemPtr descriptionWithMenuButton(const QString &title = {});
    void openSongsOf(const ListPtr &list);

    // Where the bars end now: those of a tabbed screen slide away with its list.
    double coveredTop() const;
    void scrollToTop(double contentY, double under = 0);

private:
    void readInBackground();
    void followFirstPass();
    void take(const ListDataPtr &data);

    std::shared_ptr<UILabel> countLabel_;
    Observation library_;
    Timer nextLook_;
    Lifetime reading_;
    Milliseconds readSince_{};
    bool hasRows_ = false;
    bool isStale_ = true;
    bool isReading_ = false;
};
