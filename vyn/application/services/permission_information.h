#pragma once
// Who may do what with a presentation whose file is protected by rights. Modules that read such files hand it out with
// setDocumentService.
#include "core/base/unknown.h"

#include <QDateTime>
#include <QString>
#include <QVector>

class QWidget;

struct PermissionEntry {
    enum Rights : unsigned {
        View = 0x01,
        Edit = 0x02,
        Save = 0x04,
        Copy = 0x08,
        Print = 0x10,
        RunPrograms = 0x20,
        FullControl = 0x40, ///< stands for all of them
        Export = 0x80,
    };
    QString user; ///< "ANYONE" is everybody
    unsigned rights = 0;
    QDateTime expiry; ///< invalid: never
};

struct IKPermissionInformation : IUnknown {
    virtual QString userName() = 0; ///< who reads it here
    virtual QString requestAddress() = 0; ///< for mails that ask for more; empty without one
    virtual QVector<PermissionEntry> entries() = 0;
    virtual bool isAuthor() = 0;
    /// Asks who else is here. S_OK: files are opened for them from now on.
    virtual HRESULT changeUser(QWidget *parent) = 0;
};
Z_NAMED_IID(IKPermissionInformation)

/// What the reader has, by name or as anybody. expiry: that of the last entry with their name which has one.
unsigned grantedRights(IKPermissionInformation *information, QDateTime *expiry = nullptr);
