#pragma once
#include "core/base/byte_source.h"

#include <QHash>
#include <QSet>
#include <QString>

#include <vector>

namespace dml {
struct WriteContext;
}
namespace opc {
class Package;
}
namespace zav {
class RawParts;
}
struct PageOrigin;

namespace pptxrw {

/// The table styles that a file lists: those that it was read with, and what tables from other files brought along.
class TableStyleList {
public:
    /// Takes the list out of what was kept of the presentation, whose part is about to be written.
    void take(zav::RawParts &kept, dml::WriteContext &presentation);
    void add(const QByteArray &id, const QByteArray &markup);
    /// For a page that is copied as it stands there.
    void addFrom(const PageOrigin &page);
    /// What new tables get; by default as the old list says.
    void setDefault(const QByteArray &id) { m_default = id; }
    void write(dml::WriteContext &presentation);

private:
    struct Style {
        QByteArray id, markup;
    };
    static std::vector<Style> stylesIn(const QByteArray &list, QString *byDefault = nullptr);

    QString m_part, m_type;
    QByteArray m_default;
    zbase::ByteSourcePtr m_old; ///< null: there was none
    /// Tables name styles: without a list, however empty, other programs show them without colours or refuse the file.
    bool m_isNeeded = false;
    bool m_isKept = false; ///< the old one goes along as it is
    bool m_isRead = false; ///< the ids in the old list are known
    QSet<QByteArray> m_known;
    std::vector<Style> m_added;
    QHash<const opc::Package *, std::vector<Style>> m_others;
};

}
