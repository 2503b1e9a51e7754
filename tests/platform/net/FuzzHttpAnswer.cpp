#include "platform/net/HttpAnswerReader.h"
#include "support/Fuzz.h"

#include <cstdlib>

const char *const FuzzSamples = "answer";

// An answer says the same in whatever pieces it comes, and its body is no longer than what came.
extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t *data, std::size_t size) {
    const QByteArray answer(reinterpret_cast<const char *>(data), static_cast<qsizetype>(size));
    HttpAnswerReader whole, slow;
    const QByteArray body = whole.read(answer);
    QByteArray slowBody;
    for (const char &byte : answer)
        slowBody += slow.read(QByteArrayView(&byte, 1));
    const auto state = [](const HttpAnswerReader &reader) {
        return std::tuple(reader.hasHead(), reader.status(), reader.headers(), reader.length(),
                          reader.isComplete(), reader.isDamaged(), reader.endsWithConnection(),
                          reader.keepsConnection());
    };
    if (body != slowBody || state(whole) != state(slow) || body.size() > answer.size())
        std::abort();
    return 0;
}
