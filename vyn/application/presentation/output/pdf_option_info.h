#pragma once
// What people chose in the PDF dialog, for callers that export by themselves.
#include "core/base/com_object.h"
#include "core/base/ptr.h"

#include <QString>

struct IKPdfExportOptionInfo : IUnknown {
    virtual HRESULT SetPath(const QString &path) = 0;
    virtual QString GetPath() = 0;
    /// 0: the dialog asks for the path and exports. Else it only fills this object.
    virtual int GetRangeKind() = 0;
    // Numbers of slides; both 0 for what the print options say.
    virtual HRESULT SetFirst(int number) = 0;
    virtual int GetFirst() = 0;
    virtual HRESULT SetLast(int number) = 0;
    virtual int GetLast() = 0;
    virtual HRESULT SetPermissionPassword(const QString &password) = 0;
    virtual QString GetPermissionPassword() = 0;
    virtual HRESULT SetOpenPassword(const QString &password) = 0;
    virtual QString GetOpenPassword() = 0;
};
Z_IID(IKPdfExportOptionInfo, "1C0B992C-2562-4345-A23A-0E7B872B042C")

class KVynPdfExportOptionInfo : public IKPdfExportOptionInfo {
    Z_MAP_BEGIN(KVynPdfExportOptionInfo)
    Z_ITEM(IKPdfExportOptionInfo)
    Z_MAP_END
public:
    void zimpFinalConstruct() { }
    HRESULT SetPath(const QString &path) override { return m_path = path, S_OK; }
    QString GetPath() override { return m_path; }
    int GetRangeKind() override { return 1; }
    HRESULT SetFirst(int number) override { return m_first = number, S_OK; }
    int GetFirst() override { return m_first; }
    HRESULT SetLast(int number) override { return m_last = number, S_OK; }
    int GetLast() override { return m_last; }
    HRESULT SetPermissionPassword(const QString &password) override { return m_permission = password, S_OK; }
    QString GetPermissionPassword() override { return m_permission; }
    HRESULT SetOpenPassword(const QString &password) override { return m_open = password, S_OK; }
    QString GetOpenPassword() override { return m_open; }

private:
    QString m_path, m_permission, m_open;
    int m_first = 0, m_last = 0;
};
