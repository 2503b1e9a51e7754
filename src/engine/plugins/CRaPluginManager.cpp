/*
 * Maps format ids to plug-ins through one table and passes the pipeline's calls on to the current
 * plug-in. Create() has to succeed before anything can be decoded; without a plug-in the other
 * calls do nothing or return a fixed result.
 */
#include "engine/plugins/CRaPluginManager.h"

#include "engine/plugins/CRaAACPlugin.h"
#include "engine/plugins/CRaALACPlugin.h"
#include "engine/plugins/CRaAPEPlugin.h"
#include "engine/plugins/CRaFLACPlugin.h"
#include "engine/plugins/CRaMP3Plugin.h"
#include "engine/plugins/CRaWAVPlugin.h"
#include "engine/plugins/CRaWMAPlugin.h"
#include "engine/plugins/CRaWMAProPlugin.h"

#include <algorithm>
#include <iterator>

namespace {

// Gives each constructor the same function type, so that the table can hold them.
template <class Plugin>
std::unique_ptr<IRaPlugin> make() {
    return std::make_unique<Plugin>();
}

constexpr struct {
    RaFormatId format;
    std::unique_ptr<IRaPlugin> (*make)();
} Plugins[] = {
    {RaFormatId::Aac, make<CRaAACPlugin>},       {RaFormatId::Mp3, make<CRaMP3Plugin>},
    {RaFormatId::Alac, make<CRaALACPlugin>},     {RaFormatId::Ape, make<CRaAPEPlugin>},
    {RaFormatId::Flac, make<CRaFLACPlugin>},     {RaFormatId::Wav, make<CRaWAVPlugin>},
    {RaFormatId::Wma, make<CRaWMAPlugin>},       {RaFormatId::WmaFloat, make<CRaWMAFloatPlugin>},
    {RaFormatId::WmaPro, make<CRaWMAProPlugin>}, {RaFormatId::MediaLibrary, make<CRaIPodLibraryPlugin>},
};

// Turns the end of the table into null, which the callers test for.
const auto *find(RaFormatId format) {
    const auto *const found = std::ranges::find(Plugins, format, [](const auto &row) { return row.format; });
    return found == std::end(Plugins) ? nullptr : found;
}

} // namespace

bool CRaPluginManager::IsSupported(RaFormatId format) {
    return find(format) != nullptr;
}

RaResult CRaPluginManager::Create(RaAudioInfo &format) {
    // The ids must be equal, not just the decoders: going from Wma to WmaFloat replaces the
    // plug-in.
    if (!plugin_ || plugin_->GetFormatId() != format.iFourCC) {
        const auto *const row = find(format.iFourCC);
        // The former plug-in is destroyed here, even if the new format has none; Decode() then
        // fails.
        plugin_ = row ? row->make() : nullptr;
    }
    return plugin_ ? plugin_->InitDecoder(format) : RaKErrNoElement;
}

void CRaPluginManager::Uninit() {
    // The object itself stays, so Create() can ready it again for the same format.
    if (plugin_)
        plugin_->UninitDecoder();
}

void CRaPluginManager::Reset() {
    if (plugin_)
        plugin_->ResetDecoder();
}

RaDecodeResult CRaPluginManager::Decode(CRaMediaBuffer &input, CRaMediaBuffer &output) {
    return plugin_ ? plugin_->Decode(input, output) : RaDecodeResult::Failed;
}

RaDecodeResult CRaPluginManager::Drain(CRaMediaBuffer &output) {
    // With no plug-in nothing is held back, so draining is finished at once.
    return plugin_ ? plugin_->Drain(output) : RaDecodeResult::InputUsed;
}
