/*
 * Lists the ways to reach the maker, one row for each address that is configured, and opens the
 * chosen one through the desktop. Mail to support is prefilled with details of the program and the
 * machine; other mail starts empty. Where opening mail or the chat program fails, a toast says so.
 */
#include "shell/settings/ContactUsController.h"

#include "foundation/network/GeneralParameter.h"
#include "online/ServiceAddress.h"
#include "platform/core/Bundle.h"
#include "platform/core/RunLoop.h"
#include "platform/ui/window/Application.h"
#include "ui-kit/alerts/RaToast.h"

#include <QFile>
#include <QSysInfo>

namespace {

// As its maker calls it, where the machine knows.
QString machine() {
    // A file that is missing or cannot be read is skipped, so the text may be as short as
    // "x86_64"; with both files it reads like "Vendor Model x86_64".
    QStringList words;
    for (const char *fact : {"sys_vendor", "product_name"})
        if (QFile file(QStringLiteral("/sys/class/dmi/id/") + fact); file.open(QIODevice::ReadOnly))
            words += QString::fromUtf8(file.readLine()).trimmed();
    words += QSysInfo::currentCpuArchitecture();
    return words.join(u' ');
}

// Plain text: a "mailto:" address carries no markup.
QString supportMailBody() {
    const auto &client = GeneralParameter::sharedParameter();
    // The values go by number, not by position: the two headings are %7 and %8 and so come last in
    // the list. They are filled in together, so a percent sign inside a value is not taken for a
    // placeholder. The channel number loses its first character. Line breaks become CR LF, as mail
    // addresses with a body expect.
    return QStringLiteral("\n\n%1\n\n%7\nVersion: %2\nMarket: %3\n\n%8\nDevice: %4\nSystem: %5\nTime: %6\n")
        .arg(Bundle::information().value("CFBundleDisplayName").toString(),
             Bundle::information().value("CFBundleVersion").toString(), client.channelNumber().mid(1),
             machine(), QSysInfo::prettyProductName(),
             RunLoop::date().toLocalTime().toString("yyyy-MM-dd HH:mm:ss"), Bundle::text("版本信息"),
             Bundle::text("设备信息"))
        .replace("\n", "\r\n");
}

void sendMailTo(const QString &address, const QString &body = {}) {
    // The body is encoded whole, so that an ampersand or a line break in it cannot end the field;
    // a line break becomes %0D%0A. The finished address is read as already encoded, which keeps
    // the percent signs from being encoded again.
    const auto query = body.isEmpty() ? QByteArray() : "?body=" + QUrl::toPercentEncoding(body);
    if (!Application::openUrl(QUrl::fromEncoded("mailto:" + QUrl::toPercentEncoding(address, "@") + query)))
        RaToast::showWithText(Bundle::text("mail fail"));
}

void openWeChat() {
    if (!Application::openUrl(QUrl("weixin://")))
        RaToast::showWithText(Bundle::text("no wechat"));
}

} // namespace

QList<SettingsRow> ContactUsController::contacts() {
    QList<SettingsRow> rows;
    // The address is both the text shown and the test: when it is empty, the row is left out.
    const auto add = [&](const char *titleKey, const QString &address, std::function<void()> open) {
        if (!address.isEmpty())
            rows.append({Bundle::text(titleKey), address, UITableViewCell::Disclosure, std::move(open)});
    };
    const auto page = ServiceAddress::page(ServicePage::Microblog);
    const auto support = ServiceAddress::value(ServiceValue::SupportMail);
    const auto business = ServiceAddress::value(ServiceValue::BusinessMail);
    const auto circle = ServiceAddress::value(ServiceValue::MusicCircleMail);
    // The row shows host and path without the scheme. With no page configured both are empty, and
    // the row is dropped.
    add("official weibo", page.authority() + page.path(), [page] { Application::openUrl(page); });
    add("official wechat", ServiceAddress::value(ServiceValue::WeChatAccount), openWeChat);
    // The body is put together when the row is chosen, so the time in it is that of the tap.
    add(
        "service mail", support, [support] { sendMailTo(support, supportMailBody()); });
    add(
        "business mail", business, [business] { sendMailTo(business); });
    add("musiccircle service", circle, [circle] { sendMailTo(circle); });
    return rows;
}

void ContactUsController::viewDidLoad() {
    BaseAboutController::viewDidLoad();
    showHeading(Bundle::text("welcome to contact us"));
}
