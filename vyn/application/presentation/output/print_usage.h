#pragma once
// What people use of printing, for the operation log (see ZDcInfoC): choices and counts.

class KVPresentation;

struct KPrintInfoCollectHelper {
    static void sendPrintDlgInfo(KVPresentation *presentation);
    /// A control of the print preview, and what was chosen there.
    static void sendPrintInfoCollect(const char *control, const char *choice = nullptr);
};
