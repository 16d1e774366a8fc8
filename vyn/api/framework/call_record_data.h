#pragma once
#include "core/base/macro_notify.h"

#include <QByteArray>

/// What an automation call was, for whoever keeps a journal of them: class, member, kinds of its arguments and a block
/// with their values (see BinWriter). Made in IKMacroRecorder::called, while the arguments are there.
struct ApiCallRecordData {
    QByteArray className, method;
    QByteArray signature; ///< "l" for the result, then "i", "f", "d", "b" or "bs" for each argument, "vp" for others
    QByteArray arguments;
};
ApiCallRecordData callRecordOf(const zavMacroNotify &call);
