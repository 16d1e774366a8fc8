#pragma once
// Documents in formats that only a listener knows. It reads and writes them; here they are presentations.
#include "core/base/filter_medium.h"
#include "vyn/io/filters/filter_service.h"

class KVPresentation;

/// Asks listeners of the application: NotifySecurityTest, whether somebody knows the file, and NotifySecurityOpen for a
/// counted IStream with the presentation. IoUnknownFormat: nobody knows it.
HRESULT loadCustomDocument(KVPresentation *presentation, tagFILTERMEDIUM *medium, IKFilterEventNotify *notifier, PreparedFile *file);
/// Gives the presentation, which was written as a file of ours, to the listener that writes the target.
HRESULT saveCustomDocument(KVPresentation *presentation, const QString &target, tagFILTERMEDIUM *written);
