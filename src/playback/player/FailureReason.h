#pragma once

#include "engine/core/RaResult.h"

#include <QString>

// Why a song can't be played, for its user.
class FailureReason {
public:
    // The address is a path or a URL, or empty when an online song has none; the status code is what a server
    // answered, or another HttpErrorDetail.
    [[nodiscard]] static FailureReason of(RaResult error, int statusCode, const QString &address);
    static constexpr int Gone = 410; // the status code of a song that was withdrawn

    [[nodiscard]] QString inEnglish() const;           // with all that is known, for the terminal
    [[nodiscard]] QString inInterfaceLanguage() const; // short enough for a toast

private:
    FailureReason(const char *text, int code = 0, QString detail = {})
        : text_(QString::fromLatin1(text)), code_(code), detail_(std::move(detail)) {}
    [[nodiscard]] static FailureReason ofCodeTables();
    [[nodiscard]] QString withCode(const QString &text) const;

    QString text_; // in English, and the key of the other languages
    int code_;
    QString detail_;
};
