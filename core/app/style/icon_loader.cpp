/*
 * Turns the names of icons into QIcon objects. KIconLoader::load splits a name into its states and
 * asks loadOne for each, which tries the icon theme and then our own SVG drawings; what is still
 * missing can become a letter in a square. Two engines do the painting: one draws SVG or letter in
 * the skin's text colour, the other picks among the icons of several states. Results stay in a
 * cache until setDark changes the theme and empties it.
 */
#include "core/app/style/icon_loader.h"

#include "core/app/style/skin.h"
#include "core/runtime/resource_file.h"

#include <QApplication>
#include <QFileIconProvider>
#include <QFileInfo>
#include <QIconEngine>
#include <QMimeDatabase>
#include <QPainter>
#include <QPixmapCache>
#include <QStandardPaths>
#include <QSvgRenderer>

namespace {

/// Ink of our own drawings; it takes the colour of the skin's text.
constexpr char OwnInk[] = "#232629";

/// Draws icons at any size: a drawing of ours, or a letter in a square while there is none.
class OwnIconEngine : public QIconEngine {
public:
    OwnIconEngine(const QString &name, const QByteArray &svg)
        : m_name(name)
        , m_svg(svg)
    {
    }

    void paint(QPainter *painter, const QRect &rect, QIcon::Mode mode, QIcon::State) override
    {
        painter->save();
        painter->setRenderHint(QPainter::Antialiasing);
        // Multiplied, so that a painter already at half opacity goes to 0.175 and not up to 0.35.
        if (mode == QIcon::Disabled)
            painter->setOpacity(painter->opacity() * 0.35);
        // The ink is replaced in a copy of the SVG text at each paint, so an icon handed out
        // earlier follows the skin. Only this exact spelling of the colour is found; other colours
        // in a drawing stay.
        if (m_svg.isEmpty())
            paintLetter(painter, rect);
        else
            QSvgRenderer(QByteArray(m_svg).replace(OwnInk, KAppSkin::instance()->colors().text.name().toLatin1())).render(painter, rect);
        painter->restore();
    }

    QPixmap pixmap(const QSize &size, QIcon::Mode mode, QIcon::State state) override
    {
        // Whatever changes the picture must be in the key. The text colour is there because it is
        // the ink; the state is not, because paint ignores it.
        const QString key = QStringLiteral("own-icon/%1/%2x%3/%4").arg(m_name).arg(size.width()).arg(size.height()).arg(mode)
            + KAppSkin::instance()->colors().text.name();
        QPixmap pixmap;
        if (QPixmapCache::find(key, &pixmap))
            return pixmap;
        pixmap = QPixmap(size);
        // A new pixmap has undefined contents, so it is cleared before anything is drawn.
        pixmap.fill(Qt::transparent);
        QPainter painter(&pixmap);
        paint(&painter, QRect(QPoint(), size), mode, state);
        // Painting must end before the pixmap is shared with the cache.
        painter.end();
        QPixmapCache::insert(key, pixmap);
        return pixmap;
    }

    QIconEngine *clone() const override { return new OwnIconEngine(*this); }

private:
    void paintLetter(QPainter *painter, const QRect &rect) const
    {
        const KSkinColors &colors = KAppSkin::instance()->colors();
        // All measures follow the width: 24 gives an inset of 2, a frame of 20, a line of 1,
        // corners of 3 and a letter 12 pixels high.
        const qreal inset = rect.width() / 12.0;
        const QRectF frame = QRectF(rect).adjusted(inset, inset, -inset, -inset);
        painter->setPen(QPen(colors.secondary, qMax(1.0, rect.width() / 24.0)));
        painter->setBrush(Qt::NoBrush);
        painter->drawRoundedRect(frame, inset * 1.5, inset * 1.5);
        QFont font = painter->font();
        // The minimum also keeps the size above zero, which setPixelSize requires.
        font.setPixelSize(qMax(6, int(frame.height() * 0.6)));
        painter->setFont(font);
        painter->setPen(colors.text);
        painter->drawText(frame, Qt::AlignCenter, m_name.left(1).toUpper());
    }

    QString m_name;
    QByteArray m_svg;
};

/// One icon for each state, each as sharp as its source.
class StateIconEngine : public QIconEngine {
public:
    explicit StateIconEngine(const QVector<QIcon> &icons)
        : m_icons(icons)
    {
    }
    void paint(QPainter *painter, const QRect &rect, QIcon::Mode mode, QIcon::State state) override
    {
        // The mode has already chosen the icon, so that icon is asked for its normal look.
        // Disabled has no icon of its own and is passed on, for the first icon to show itself
        // disabled.
        of(mode).paint(painter, rect, Qt::AlignCenter, mode == QIcon::Disabled ? mode : QIcon::Normal, state);
    }
    QPixmap pixmap(const QSize &size, QIcon::Mode mode, QIcon::State state) override
    {
        return of(mode).pixmap(size, mode == QIcon::Disabled ? mode : QIcon::Normal, state);
    }
    QIconEngine *clone() const override { return new StateIconEngine(*this); }

private:
    const QIcon &of(QIcon::Mode mode) const
    {
        // With fewer icons the last one stands in: of two, pressed shows the second. The list must
        // not be empty, or the index would be -1.
        const int wanted = mode == QIcon::Active ? 1 : mode == QIcon::Selected ? 2 : 0;
        return m_icons.at(qMin(wanted, m_icons.size() - 1));
    }
    QVector<QIcon> m_icons;
};

}

KIconLoader *KIconLoader::instance()
{
    // Never deleted, so its icons aren't destroyed at exit after the application object has gone.
    static auto *loader = new KIconLoader;
    return loader;
}

KIconLoader::KIconLoader()
{
    QFile file(appResourceFile(QStringLiteral("res/icons/map.ini")));
    // Without the map, names are looked up just as they are.
    if (!file.open(QIODevice::ReadOnly | QIODevice::Text))
        return;
    while (!file.atEnd()) {
        const QString line = QString::fromUtf8(file.readLine()).trimmed();
        const int equals = line.indexOf(QLatin1Char('='));
        // Lines without "=" or with nothing before it are skipped. Only the first "=" divides, so
        // "a=b=c" maps a to "b=c".
        if (equals > 0 && !line.startsWith(QLatin1Char('#')) && !line.startsWith(QLatin1Char(';')))
            m_map.insert(line.left(equals).trimmed(), line.mid(equals + 1).trimmed());
    }
}

void KIconLoader::setFallbackTheme()
{
    QIcon::setFallbackThemeName(QStringLiteral("breeze"));
}

void KIconLoader::useTheme(bool dark)
{
    // Some platforms know no folder of themes.
    QStringList folders = QIcon::themeSearchPaths();
    // Added behind the folders already known, which keep precedence. As each change of skin comes
    // through here, the check keeps the list from growing.
    for (const QString &data : QStandardPaths::standardLocations(QStandardPaths::GenericDataLocation)) {
        if (!folders.contains(data + QLatin1String("/icons")))
            folders.append(data + QLatin1String("/icons"));
    }
    QIcon::setThemeSearchPaths(folders);
    // The desktop's own theme draws only some of our signs: a ribbon of two styles would be left.
    QIcon::setThemeName(dark ? QStringLiteral("breeze-dark") : QStringLiteral("breeze"));
}

QIcon KIconLoader::loadInColor(const QString &name, const QColor &color, int size)
{
    QPixmap pixmap = load(name).pixmap(size, size);
    QPainter painter(&pixmap);
    // SourceIn keeps the picture's transparency and takes only the colour from the fill.
    painter.setCompositionMode(QPainter::CompositionMode_SourceIn);
    painter.fillRect(QRect(QPoint(), pixmap.size()), color);
    return pixmap;
}

void KIconLoader::setDark(bool dark)
{
    m_dark = dark;
    useTheme(dark);
    m_cache.clear();
    QPixmapCache::clear();
}

QString KIconLoader::ownDrawing(const QString &name)
{
    const QString path = appResourceFile(QStringLiteral("res/icons/%1.svg").arg(name));
    return QFileInfo::exists(path) ? path : QString();
}

QIcon KIconLoader::ofFile(const QString &name)
{
    // A name may match several types. Each is tried with its own icon, then its generic one,
    // before the plain file icon is used.
    for (const QMimeType &type : QMimeDatabase().mimeTypesForFileName(name)) {
        const QIcon icon = QIcon::fromTheme(type.iconName(), QIcon::fromTheme(type.genericIconName()));
        if (!icon.isNull())
            return icon;
    }
    return QFileIconProvider().icon(QFileIconProvider::File);
}

bool KIconLoader::exists(const QString &name) const
{
    // Letters are made only in load, so they don't count here. The name must be a single one, as
    // only load splits at ";".
    return !loadOne(name).isNull();
}

QIcon KIconLoader::loadOne(const QString &name) const
{
    if (name.isEmpty())
        return QIcon();
    // Resource paths bypass map and theme. A path that leads nowhere gives a null icon, which lets
    // load put a letter there.
    if (name.startsWith(QLatin1String(":/")))
        return QFileInfo::exists(name) ? QIcon(name) : QIcon();
    const QString standard = m_map.value(name);
    // The mapped name goes before our own; without a mapping the first candidate is empty and is
    // passed over.
    for (const QString &candidate : { standard, name }) {
        if (!candidate.isEmpty() && QIcon::hasThemeIcon(candidate))
            return QIcon::fromTheme(candidate);
    }
    // A mapped icon has its drawing under the standard name, not under ours.
    QFile drawing(ownDrawing(standard.isEmpty() ? name : standard));
    if (!drawing.fileName().isEmpty() && drawing.open(QIODevice::ReadOnly)) {
        return QIcon(new OwnIconEngine(name, drawing.readAll()));
    }
    return QIcon();
}

QIcon KIconLoader::load(const QString &name, Missing missing)
{
    if (name.isEmpty())
        return QIcon();
    const auto cached = m_cache.constFind(name);
    // A null entry can come from a call with Missing::None. A caller who wants a letter must not
    // be content with it and searches again.
    if (cached != m_cache.constEnd() && (!cached->isNull() || missing == Missing::None))
        return *cached;

    QVector<QIcon> states;
    // Parts that give no icon are left out and later ones move up: "a;;b" shows b when hovered.
    for (const QString &part : name.split(QLatin1Char(';'))) {
        QIcon icon = loadOne(part.trimmed());
        if (icon.isNull() && missing == Missing::Letter && !part.trimmed().isEmpty()) {
            // Told once for each name; setDark empties the icon cache but not this set.
            if (!m_reported.contains(part)) {
                m_reported.insert(part);
                qInfo("No picture for the icon %s", qUtf8Printable(part));
            }
            icon = QIcon(new OwnIconEngine(part, QByteArray()));
        }
        if (!icon.isNull())
            states.append(icon);
    }
    const QIcon icon = states.isEmpty() ? QIcon() : states.size() == 1 ? states.first() : QIcon(new StateIconEngine(states));
    // Null results are kept as well, which spares callers with Missing::None another search.
    m_cache.insert(name, icon);
    return icon;
}
