#pragma once
#include <QHash>
#include <QIcon>
#include <QSet>
#include <QStringList>

/// Finds icons by the names that commands use: the desktop's icon theme first, our own drawings for what no theme has.
class KIconLoader {
public:
    enum class Missing { Letter, None };

    static KIconLoader *instance();

    /// Call before the application object exists, so that every desktop has a theme to fall back on.
    static void setFallbackTheme();

    /// Up to three names joined by ";": normal, hovered, pressed.
    QIcon load(const QString &name, Missing missing = Missing::Letter);
    /// In one colour, for places whose ground doesn't follow the skin. size: in pixels.
    QIcon loadInColor(const QString &name, const QColor &color, int size);
    /// Light strokes for a dark skin. Clears the cache.
    void setDark(bool dark);

    /// Standard name that `map.ini` gives for one of ours, empty when it has none.
    QString themeName(const QString &name) const { return m_map.value(name); }
    const QHash<QString, QString> &map() const { return m_map; }
    /// Whether `name` leads to a real picture, from a theme or our own.
    bool exists(const QString &name) const;
    /// Our own drawing for the name, empty when there is none.
    static QString ownDrawing(const QString &name);
    /// By the file's name alone: it may lie on a server that doesn't answer, or not exist yet.
    static QIcon ofFile(const QString &name);

private:
    KIconLoader();
    QIcon loadOne(const QString &name) const;
    static void useTheme(bool dark);

    QHash<QString, QString> m_map;
    QHash<QString, QIcon> m_cache;
    QSet<QString> m_reported;
    bool m_dark = false;
};
