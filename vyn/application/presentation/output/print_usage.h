#pragma once
// What people use of printing, for the operation log (see ZDcInfoC): choices and counts.

#include <QtGlobal>

class KVPresentation;

struct KPrintInfoCollectHelper {
    static void sendPrintDlgInfo(KVPresentation *presentation);
    /// A control of the print preview, and what was chosen there.
    static void sendPrintInfoCollect(const char *control, const char *choice = nullptr);
    /// A job that somebody stopped, or how long one took.
    static void sendPrintEnd(bool isStopped, qint64 milliseconds);
    /// No printer could be reached, and people were told so.
    static void sendPrintErrorTip();
};
