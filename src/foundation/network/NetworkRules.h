#pragma once

// Makes every request of the program heed the only-Wi-Fi mode and counts its traffic. A request that is
// refused fails, and "NotificationWillTriggerNoWIFIWarning" is posted. To be called once, when the
// application starts.
void applyNetworkRules();
