#pragma once
// Small pictures that lie in files, such as those of layouts: each is read once.
#include "core/base/types.h"

#include <QHash>
#include <QPixmap>

class KFilePicCache {
public:
    /// For the whole program.
    static KFilePicCache &GetShareInstance();

    /// Null when the file is no picture; nobody reads it again then.
    QPixmap GetPic(const QString &path);
    void Term() { m_pictures.clear(); }

private:
    QHash<QString, QPixmap> m_pictures;
};
