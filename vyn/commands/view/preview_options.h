#pragma once
// What the commands of the print preview share.
#include "core/base/ptr.h"
#include "vyn/api/interfaces/print.h"
#include "vyn/api/interfaces/print_options_info.h"
#include "vyn/application/presentation/output/print_options.h"

class KVPane;
class QWidget;
struct CommandCall;
struct IPageSetup;
struct KDeviceMode;

/// Null while the window shows something else.
KVPane *previewOf(const CommandCall &call);
/// After a change: the pages follow at once.
void refreshPreviewPages(const CommandCall &call);

/// What the printer itself lets people choose: true when they confirmed. Set by the program's dialogs.
extern bool (*askForPrinterProperties)(const QString &printer, KDeviceMode *mode, QWidget *parent);

/// The print options of the active presentation.
struct PreviewOptions {
    PreviewOptions();
    explicit operator bool() const { return own && record && more; }
    int number(HRESULT (IPrintOption::*get)(int *)) const;

    zbase::tv_stdptr<vynoldapi::PrintOptions> own;
    zbase::tv_stdptr<IPrintOption> record;
    zbase::tv_stdptr<IKPrintOptionsInfo> more;
    IPageSetup *setup = nullptr;
};
