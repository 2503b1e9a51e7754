/*
 * Picks the output in a fixed order: a WAV file when ORVAN_AUDIO names one, else the sound server
 * when reach() gives one, else silence.
 */
#include "platform/audio/SoundOutput.h"

#include "platform/audio/PulseOutput.h"
#include "platform/audio/SilentOutput.h"
#include "platform/audio/WavOutput.h"
#include "platform/core/Warning.h"

#include <string>
#include <string_view>

std::unique_ptr<AudioOutput> CreateSoundOutput() {
    const std::string choice = qEnvironmentVariable("ORVAN_AUDIO").toStdString();
    constexpr std::string_view Wav = "wav:";
    // A bare "wav:" names no file and goes on to the choices below.
    if (choice.starts_with(Wav) && choice.size() > Wav.size())
        return std::make_unique<WavOutput>(choice.substr(Wav.size()));
    if (auto server = PulseServer::reach())
        return std::make_unique<PulseOutput>(std::move(server));
    if (choice != "silent")
        warn("ORVAN_AUDIO is pulse, silent or wav:FILE, not \"%\".", {QString::fromStdString(choice)});
    return std::make_unique<SilentOutput>();
}
