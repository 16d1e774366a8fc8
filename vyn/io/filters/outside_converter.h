#pragma once
// Files that another program has to convert first: an office suite on this machine.
#include "core/markup/filter_service.h"

/// Makes a file of that kind ("pptx", "png") in a folder, with the command of the setting "Support/ConverterCommand".
/// Any thread; cancelling ends it. E_NOTIMPL: there is no such program.
HRESULT runOdfConverter(const QString &file, const char *kind, const QString &folder, IBreakIO *work, QString *made);

/// By its name, or by what the beginning of its archive tells.
bool isForeignPresentation(const QString &name, const QByteArray &beginning);

/// Where the suites listened for their other copies. In a closed room they can't take it away when they end.
void removeSocketsOfSuites();

/// The entry of the module "converter", which fileTypes() names.
HRESULT convertOdfPresentation(uint32_t id, IKFilterEventNotify *, tagFILTERMEDIUM *, IBreakIO *work, IKPrepared **out);
