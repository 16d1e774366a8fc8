#pragma once
#include "core/markup/ofd_fonts.h"

#include <QPaintDevice>
#include <QSizeF>

namespace zpt {

/// What all pages of a document refer to.
class OfdResources {
public:
    int nextId() { return ++m_lastId; }
    int lastId() const { return m_lastId; }
    /// The number of a part of a picture in that size, which the document holds once.
    int addPicture(const QImage &image, const QRect &part, const QSize &size);

    struct Picture {
        int id;
        QString file;
        QByteArray bytes;
    };
    const std::vector<Picture> &pictures() const { return m_pictures; }
    /// Fonts have the first numbers of all.
    int idOf(const OfdFonts::Face *face) const { return FirstFont + OfdFonts::numberOf(face); }
    OfdFonts fonts;
    static constexpr int FirstFont = 1;

private:
    static constexpr int MostFonts = 1000;
    int m_lastId = FirstFont + MostFonts;
    std::vector<Picture> m_pictures;
    QHash<QByteArray, int> m_known;
    QHash<QByteArray, int> m_knownImages; ///< by what is wanted of them: most are the same image again, whose bytes needn't be looked at
};

/// A page whose painters leave text that can be found and copied. Lengths in the document are millimetres.
class OfdPage : public QPaintDevice {
public:
    /// Millimetres.
    OfdPage(const QSizeF &size, OfdResources *resources);
    ~OfdPage() override;

    QByteArray content() const;
    QPaintEngine *paintEngine() const override;

protected:
    int metric(PaintDeviceMetric metric) const override;

private:
    class Engine;
    const QSizeF m_size;
    std::unique_ptr<Engine> m_engine;
};

}
