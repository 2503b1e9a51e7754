/*
 * Goes through the list of streams, gathers in isSeen_ whether one of them is a call that isn't
 * corked, and at the end of the list reports the result if it differs from the last one.
 */
#include "platform/audio/PulseCalls.h"

#include "platform/audio/PulseServer.h"

#include <string_view>
#include <utility>

void PulseCalls::lookUp(pa_context *context) {
    PulseServer::order(pa_context_get_sink_input_info_list(
        context,
        [](pa_context *, const pa_sink_input_info *stream, int end, void *self) {
            auto &calls = *static_cast<PulseCalls *>(self);
            if (stream != nullptr)
                calls.streamIs(*stream);
            else if (end > 0)
                calls.sawAll();
        },
        this));
}

// Some programs keep their stream between calls. Servers have one of two names for the role.
void PulseCalls::streamIs(const pa_sink_input_info &stream) {
    const char *const named = pa_proplist_gets(stream.proplist, PA_PROP_MEDIA_ROLE);
    // A stream without a role gives null, which a string_view can't be made from.
    const std::string_view role = named != nullptr ? named : "";
    isSeen_ |= stream.corked == 0 && (role == "phone" || role == "Communication");
}

void PulseCalls::sawAll() {
    const bool isOn = std::exchange(isSeen_, false);
    if (std::exchange(isOn_, isOn) != isOn)
        changed_(isOn);
}
