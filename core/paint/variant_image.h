#pragma once
// Pictures as files hold them, decoded when somebody looks.
#include "core/paint/rect_helpers.h"

#include <QByteArray>
#include <QElapsedTimer>
#include <QImage>
#include <QSharedDataPointer>

#include <atomic>
#include <functional>
#include <map>
#include <memory>

class QIODevice;

namespace drawing {
class Effects;
}

namespace zpt {

class PainterExt;
class VariantImageData;

enum class LengthUnit { Inch = 0, Point = 1, Twip = 2, Emu = 3 };

/// A raster surface in memory.
class NativeBitmap {
public:
    NativeBitmap() { ++s_class_type_counter; }
    explicit NativeBitmap(const QImage &image)
        : m_image(image)
    {
        ++s_class_type_counter;
    }
    NativeBitmap(const NativeBitmap &other)
        : NativeBitmap(other.m_image)
    {
    }
    NativeBitmap &operator=(const NativeBitmap &) = default;
    ~NativeBitmap() { --s_class_type_counter; }

    bool isNull() const { return m_image.isNull(); }
    int width() const { return m_image.width(); }
    int height() const { return m_image.height(); }
    void fill(const QColor &color) { m_image.fill(color); }
    /// For painting on it.
    QPaintDevice *device() { return &m_image; }
    QImage toImage() const { return m_image; }

    static std::atomic<int> s_class_type_counter;

private:
    QImage m_image;
};

/// A picture with its original bytes: raster, SVG or metafile. A value that shares its data, cheap to copy.
///
/// Reading takes the size from the header only; the pixels are decoded on first use, kept in a common cache of limited
/// size, and decoded again after they were dropped. Bytes that can't be shown are kept all the same.
class VariantImage {
public:
    enum class State {
        Empty, ///< no bytes
        Good, ///< recognised; a damaged body shows only when it is decoded
        Unknown, ///< bytes of no known kind
        Damaged, ///< a known kind that can't be decoded
        TooLarge, ///< more pixels than can be shown safely, and no smaller version can be decoded
    };
    enum class Kind { None, Raster, Svg, Metafile };

    VariantImage();
    VariantImage(const VariantImage &other);
    VariantImage &operator=(const VariantImage &other);
    ~VariantImage();

    static VariantImage fromRawData(const QByteArray &bytes);
    /// Its bytes are a PNG made when somebody asks for them.
    static VariantImage fromImage(const QImage &image);

    /// True unless there is something to show.
    bool isNull() const;
    State state() const;
    Kind kind() const;
    bool isRaster() const { return kind() == Kind::Raster; }
    QByteArray rawData() const;
    /// Lower-case name of the file format, such as "png"; empty when unknown.
    QByteArray format() const;

    /// Stored pixels; for vector pictures their natural size at 96 dots per inch.
    int orgWidth() const;
    int orgHeight() const;
    /// Dots per inch as the file gives them, else 96.
    double originalDpiX() const;
    double originalDpiY() const;
    double widthIn(LengthUnit unit) const;
    double heightIn(LengthUnit unit) const;
    bool hasAlphaChannel() const;
    /// More than 1 for an animation.
    int frameCount() const;

    /// The pixels, at least as many as wanted when the picture has them; an empty size wants all.
    /// Scaled-down versions are cached, so a thumbnail of a photo costs little. Null when it can't be decoded.
    QImage toImage(const QSize &wanted = {}) const;

    /// Paints what crop leaves of the picture into target. A picture that can't be shown leaves a thin empty frame.
    HRESULT render(PainterExt *painter, const QRectF &target, const RelativeRect &crop = {},
        const drawing::Effects *effects = nullptr, bool smooth = true, bool = false, bool = false, bool = false) const;
    /// The picture scaled to exactly this size.
    NativeBitmap generateRasterImage(const QSize &size) const;

    /// Writes the original bytes when they have the wanted format already, else converts. An empty format keeps it.
    bool save(QIODevice *device, const char *format = nullptr, bool keepOriginal = true) const;

    /// Same bytes, whoever read them.
    friend bool operator==(const VariantImage &a, const VariantImage &b) { return a.isSame(b); }
    friend bool operator!=(const VariantImage &a, const VariantImage &b) { return !a.isSame(b); }

    static std::atomic<int> s_class_type_counter;

private:
    bool isSame(const VariantImage &other) const;
    QExplicitlySharedDataPointer<VariantImageData> d;
};

/// The pixels of the pictures on a page that a view shows. They stay until it shows another one, however much else is painted
/// meanwhile: what is decoded again for each painting never ends. Where memory is short, some stay smaller than they are shown.
class ShownPictures {
public:
    /// Another page lets go of the pictures of the one before.
    void setPage(const void *page);

private:
    friend class VariantImageData;
    struct Picture {
        int level;
        QImage image;
    };
    QImage find(quint64 id, int level) const;
    void keep(quint64 id, int level, const QImage &image);

    const void *m_page = nullptr;
    std::map<quint64, Picture> m_pictures;
    qint64 m_bytes = 0;
};

/// Keeps views fluent that show large photos. As long as it lives, pictures that this thread paints are taken from smaller
/// versions if only those are at hand. The right ones are decoded in the background; then `ready` is called once on the window
/// thread, for all of them.
class PictureHurry {
public:
    enum Unknown { Decode, LeaveOut }; ///< pictures of which there is no version yet. Only the first are decoded, or people wait

    /// shown: gets the pictures; null: nobody keeps them.
    PictureHurry(Unknown unknown, std::function<void()> ready, const std::shared_ptr<ShownPictures> &shown = nullptr);
    ~PictureHurry();
    PictureHurry(const PictureHurry &) = delete;
    PictureHurry &operator=(const PictureHurry &) = delete;

    /// Everything was painted as it should be.
    bool isComplete() const { return !m_waiting; }

private:
    friend class VariantImageData;
    bool mayDecode() const;
    const Unknown m_unknown;
    const std::function<void()> m_ready;
    const std::shared_ptr<ShownPictures> m_shown;
    QElapsedTimer m_time;
    std::shared_ptr<void> m_waiting; ///< calls `ready` when the last of them lets go
    PictureHurry *const m_outer;
};

}
