#pragma once
// Pictures that painting made and will need again: blurred shadows, recoloured photos, gradients without a formula.
#include <QByteArray>
#include <QImage>

#include <atomic>

class QColor;
class QPainterPath;

namespace drawing {

/// One picture of the cache.
class CacheImageData {
public:
    static std::atomic<int> s_class_type_counter;

    explicit CacheImageData(const QImage &image)
        : image(image)
    {
        ++s_class_type_counter;
    }
    ~CacheImageData() { --s_class_type_counter; }
    CacheImageData(const CacheImageData &) = delete;
    CacheImageData &operator=(const CacheImageData &) = delete;

    QImage image;
};

/// A picture is found by all that it was made from, so nothing ever has to be dropped because a shape changed.
/// There is one cache for the process, which forgets what was not used for longest. Window thread only.
class VisualImageCacheManager {
public:
    VisualImageCacheManager() = default;
    ~VisualImageCacheManager() { clear(); }

    /// Null when it is not there.
    static QImage find(const QByteArray &key);
    static void insert(const QByteArray &key, const QImage &image);
    static void clear();
    static constexpr int MegaBytes = 64;
};

/// What a cached picture was made from.
class CacheKey {
public:
    explicit CacheKey(char kind) { m_bytes.append(kind); }

    template <class T, class = std::enable_if_t<std::is_arithmetic_v<T> || std::is_enum_v<T>>>
    CacheKey &operator<<(T value)
    {
        m_bytes.append(reinterpret_cast<const char *>(&value), sizeof value);
        return *this;
    }
    CacheKey &operator<<(const QByteArray &bytes)
    {
        m_bytes.append(bytes);
        return *this;
    }
    CacheKey &operator<<(const QColor &color);
    CacheKey &operator<<(const QPainterPath &path);

    /// Short, however much went in.
    QByteArray bytes() const;

private:
    QByteArray m_bytes;
};

}
