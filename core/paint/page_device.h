#pragma once
#include <QPaintDevice>
#include <QString>

#include <functional>
#include <memory>

class QIODevice;
class QPainter;

namespace zpt {

class DocumentStructure;
enum class InkColors;

/// Lends a document that is being written page by page: whoever paints a page begins and ends a painter of his own,
/// while that of the document stays active until the last page. Needed because Qt closes a document with its first
/// painter.
class PageDevice : public QPaintDevice {
public:
    /// The painter is active on the document and outlives this.
    explicit PageDevice(QPainter *document, InkColors colors = InkColors());
    ~PageDevice() override;

    /// Of the document, which hears what is painted.
    void setStructure(DocumentStructure *structure);

    QPaintEngine *paintEngine() const override;

protected:
    int metric(PaintDeviceMetric metric) const override;

private:
    friend class OriginalPicture;
    friend class InkedAreas;
    friend QIODevice *pageOf(const QPainter *painter);
    friend DocumentStructure *structureOf(const QPainter *painter);
    friend InkColors inkOf(const QPainter *painter);
    friend bool hasDots(const QPainter *painter, const QRectF &area);
    class Engine;
    std::unique_ptr<Engine> m_engine;
};

/// Where the content of the page that the painter paints is written; null when it is no page of a PDF.
QIODevice *pageOf(const QPainter *painter);
/// Null where nobody listens.
DocumentStructure *structureOf(const QPainter *painter);

/// The painter paints a PDF, which repeats textures by itself.
bool isPdfPage(const QPainter *painter);

/// What colours the paper of the painter takes.
InkColors inkOf(const QPainter *painter);

/// Black ink on white paper: shadows would be as black as what throws them.
bool isBlackAndWhite(const QPainter *painter);
/// Photos or hatches may lie there.
bool hasDots(const QPainter *painter, const QRectF &area);

/// Tells a document which letters stand behind the glyphs that are drawn meanwhile, for searching and copying. Glyphs
/// alone don't know: many show a letter in its place in a word, or several letters in another order.
class SpokenText {
public:
    /// Does nothing for an empty text, and on other devices.
    SpokenText(QPainter *painter, const QString &text);
    ~SpokenText();
    SpokenText(const SpokenText &) = delete;
    SpokenText &operator=(const SpokenText &) = delete;

private:
    const QString m_text;
    QIODevice *m_page = nullptr;
    qint64 m_start = 0;
};

/// Tells a document which file the picture comes from that is drawn meanwhile, so that it isn't packed a second time.
class OriginalPicture {
public:
    /// Asked for the file only where somebody can use it, as long as this lives. Empty when the picture shows anything but its very pixels.
    OriginalPicture(QPainter *painter, const std::function<QByteArray()> &file);
    ~OriginalPicture();
    OriginalPicture(const OriginalPicture &) = delete;
    OriginalPicture &operator=(const OriginalPicture &) = delete;

private:
    PageDevice *m_device;
};

/// Areas that are painted meanwhile are letters or parts of lines: black ink fills them, too.
class InkedAreas {
public:
    explicit InkedAreas(QPainter *painter);
    ~InkedAreas();
    InkedAreas(const InkedAreas &) = delete;
    InkedAreas &operator=(const InkedAreas &) = delete;

private:
    PageDevice *m_device;
};

/// Words that people see as outlines can be searched and copied, too: glyphs that are drawn meanwhile are there, but unseen.
class UnseenText {
public:
    explicit UnseenText(QPainter *painter);
    ~UnseenText();
    UnseenText(const UnseenText &) = delete;
    UnseenText &operator=(const UnseenText &) = delete;
    /// Not on devices where nobody could find them: there they would be seen.
    explicit operator bool() const { return m_page; }

private:
    QIODevice *m_page = nullptr;
    qint64 m_start = 0;
};

}
