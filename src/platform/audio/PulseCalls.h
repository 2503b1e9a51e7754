#pragma once

#include <functional>
#include <pulse/pulseaudio.h>

// Whether a call is going on: the program that carries it says so of its sound. With the server locked.
class PulseCalls {
public:
    explicit PulseCalls(std::function<void(bool isOn)> changed) : changed_(std::move(changed)) {}

    void lookUp(pa_context *context); // after each change of what plays

private:
    void streamIs(const pa_sink_input_info &stream);
    void sawAll();

    const std::function<void(bool)> changed_;
    bool isSeen_ = false; // in the present look
    bool isOn_ = false;
};
