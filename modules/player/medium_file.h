#pragma once
#include "core/drawing/data_mgr.h"

#include <QFile>

#include <memory>

/// A medium as a file that players can open: a copy of an embedded one, or the linked one itself.
class MediumFile {
public:
    /// folder: from which linked files count.
    MediumFile(IKExObjAtom *medium, const QString &folder);
    const QString &path() const { return m_path; }

private:
    std::shared_ptr<QFile> m_copy;
    QString m_path;
};
