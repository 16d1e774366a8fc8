#pragma once
#include <QSettings>

namespace zrt {

/// Reads a localised INI file in UTF-8, within one group: KMuiSettings("config/vynlist.cfg", "BulletListGallery").
/// A missing file reads as empty.
class KMuiSettings : public QSettings {
public:
    KMuiSettings(const QString &file, const QString &group, int = 0, const QString & = {});
};

}
