/*
 * Logs the failure on the calling thread at once and leaves the toast to the main thread.
 */
#include "foundation/storage/UnsavedChange.h"

#include "foundation/FoundationServices.h"
#include "platform/core/Bundle.h"
#include "platform/core/RunLoop.h"
#include "platform/core/Warning.h"

void tellOfUnsavedChange() {
    warn("A change can't be written to the disk.");
    RunLoop::onMain(
        [] { foundationServices().showToast(Bundle::text(QStringLiteral("Change Not Stored"))); });
}
