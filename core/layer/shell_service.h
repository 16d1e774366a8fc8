#pragma once
#include "core/base/strings.h"
#include "core/base/unknown.h"

#include <QColor>
#include <QVariant>
#include <QVector>

struct IGeneralEvent;
struct IROStringsMap;
struct IShellDialog;

/// Boxes and dialogs for handlers of the core, which may not know any widget.
struct IKShellService : IUnknown {
    virtual HRESULT NewDialog(
        int id, IUnknown *objParam, IUnknown *envParam, IGeneralEvent *event, void *userData, IShellDialog **out) = 0;
    /// Flags and answers are listed beside zMessageBox. A null caption is the program's name.
    virtual int MessageBoxA(const WCHAR *text, const WCHAR *caption, uint32_t flags) = 0;
    /// File dialogs: 1 when the user chose, 2 when not. The answer map comes with a reference.
    virtual int InputBox(
        int id, IROStringsMap *parameters, IROStringsMap **answer, IUnknown *callback = nullptr, void * = nullptr) = 0;
    virtual bool GetCordaleConfig(int id) { return false; }
    virtual QVariant getCordaleConfigValue(qint64 id) { return QVariant(); }
    virtual void *editLockCluster() { return nullptr; }
    /// Dark 1, light 1, dark 2, light 2, the accents and links of the page in front.
    virtual QVector<QColor> getActiveColorMapping() { return {}; }
};
Z_NAMED_IID(IKShellService)
