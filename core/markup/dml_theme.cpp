/*
 * Turns theme XML into the drawing objects and back. readTheme walks the children of the theme
 * element and hands the schemes to readThemeSchemes, which calls one reader per scheme; writeTheme
 * goes the same way with the matching writers. The completed functions fill gaps on both paths, so
 * reader and writer agree on what a missing colour or look is. Elements that readTheme or its
 * extension reader doesn't interpret are put by under a key such as "theme" and written out again
 * under that key. SimpleThemeParse at the end runs the same scheme readers on a package or on a
 * bare XML file.
 */
#include "core/base/files.h"
#include "core/drawing/theme.h"
#include "core/markup/dml_names.h"
#include "core/markup/kept_apart.h"
#include "core/markup/shape_look.h"
#include "core/text/text_frame_property.h"
#include "core/text/text_styles.h"

#include <QFile>

namespace dml {

using namespace drawing;

namespace {

struct SchemeSlot {
    const char *element;
    Color::SchemeColor color;
};
// The order here is the order in which writeColorScheme writes the twelve colours, and the format
// prescribes that sequence. Sorting the table otherwise would make files that other programs may
// refuse.
constexpr SchemeSlot kSlots[] = { { "a:dk1", Color::Dark1 }, { "a:lt1", Color::Light1 }, { "a:dk2", Color::Dark2 },
    { "a:lt2", Color::Light2 }, { "a:accent1", Color::Accent1 }, { "a:accent2", Color::Accent2 },
    { "a:accent3", Color::Accent3 }, { "a:accent4", Color::Accent4 }, { "a:accent5", Color::Accent5 },
    { "a:accent6", Color::Accent6 }, { "a:hlink", Color::Hyperlink }, { "a:folHlink", Color::FollowedHyperlink } };

struct DefaultKind {
    const char *element;
    ThemeDefObject::Kind kind;
};
// The element name does double duty: it is matched or written as XML, and it is also the KeptApart
// name in readDefault and writeDefault.
constexpr DefaultKind kDefaults[] = { { "a:spDef", ThemeDefObject::Shape }, { "a:lnDef", ThemeDefObject::Line },
    { "a:txDef", ThemeDefObject::TextBox } };

// Skips the two characters of the prefix, so "a:dk1" is compared as "dk1" and a file may bind
// another prefix to the namespace. Names in the tables above must therefore begin with exactly one
// letter and a colon.
bool isElement(const xml::Reader &xml, const char *element) { return xml.localName() == element + 2; }

FontCollection::Font readTypeface(const xml::Reader &xml)
{
    FontCollection::Font font(xml.string("typeface"_x));
    // Twenty hex digits give the ten bytes that the font holds. A longer value is cut at ten; a
    // shorter one, say four digits, sets the first two bytes only and leaves the others as the
    // constructor made them.
    const QByteArray panose = QByteArray::fromHex(xml.string("panose"_x).toLatin1());
    std::copy_n(panose.constData(), std::min(panose.size(), 10), font.panose);
    font.pitchFamily = int(xml.integer("pitchFamily"_x));
    // An absent charset counts as 1, which is why writeTypeface leaves out exactly that value. The
    // two have to change together.
    font.charset = int(xml.integer("charset"_x, 1));
    return font;
}

void writeTypeface(xml::Writer &out, const char *name, const FontCollection::Font &font)
{
    out.empty(name).attribute("typeface", font.typeface);
    // Ten bytes become twenty upper-case digits, the form that readTypeface decodes.
    if (font.hasPanose())
        out.attribute("panose", QByteArray(reinterpret_cast<const char *>(font.panose), 10).toHex().toUpper());
    if (font.pitchFamily)
        out.attribute("pitchFamily", font.pitchFamily);
    if (font.charset != 1)
        out.attribute("charset", font.charset);
}

FontCollection readFonts(ReadContext &c)
{
    constexpr size_t MostScripts = 300; // texts go through them all
    FontCollection fonts;
    for (xml::Children child(c.xml); child.next();) {
        switch (c.xml.name()) {
        case "latin"_x: fonts.setLatinFont(readTypeface(c.xml)); break;
        case "ea"_x: fonts.setEastAsianFont(readTypeface(c.xml)); break;
        case "cs"_x: fonts.setComplexScriptFont(readTypeface(c.xml)); break;
        case "font"_x:
            // Fonts after the 300th are dropped without an error, while the loop goes on, so a
            // latin, ea or cs element behind them is still read.
            if (fonts.supplementalFonts().size() < MostScripts)
                fonts.addSupplementalFont(c.xml.string("script"_x), c.xml.string("typeface"_x));
            break;
        }
    }
    return fonts;
}

void writeFonts(xml::Writer &out, const char *name, const FontCollection &fonts)
{
    out.start(name);
    // These three are written even when their typeface is empty, since the format requires each of
    // them, in this order, ahead of the fonts for single scripts.
    writeTypeface(out, "a:latin", fonts.latinFont());
    writeTypeface(out, "a:ea", fonts.eastAsianFont());
    writeTypeface(out, "a:cs", fonts.complexScriptFont());
    for (const FontCollection::Supplemental &font : fonts.supplementalFonts())
        out.empty("a:font").attribute("script", font.script).attribute("typeface", font.typeface);
    out.end();
}

/// Themes say all of this; files may leave it out. It gets what is seen in its place, as soon as a theme is read: nothing may look
/// otherwise once that was written anew, also for other programs, which insist on all colours and three looks of each kind.
ThemeColorScheme completed(const ThemeColorScheme *known)
{
    // Works on a copy, and null counts as a scheme with nothing in it, so callers needn't test for
    // either.
    ThemeColorScheme colors = known ? *known : ThemeColorScheme();
    for (const SchemeSlot &slot : kSlots) {
        const bool isLight = slot.color == Color::Light1 || slot.color == Color::Light2;
        // Only empty slots are touched: a missing lt1 or lt2 becomes white, any other missing
        // colour black. Running it on a scheme that is already complete changes nothing.
        if (colors.getColor(slot.color).isEmpty())
            colors.setColor(slot.color, Color::fromRgb(isLight ? 0xFFFFFF : 0));
    }
    return colors;
}

ThemeFormatScheme completed(const ThemeFormatScheme *known)
{
    constexpr int Least = 3;
    ThemeFormatScheme formats = known ? *known : ThemeFormatScheme();
    // Looks are only appended, so those that were read keep their numbers. With one fill in the
    // file, that stays number 1 and two of Fill::No follow as 2 and 3; a list of three or more is
    // left alone.
    while (formats.fillCount() < Least)
        formats.addFill(Fill::No);
    while (formats.backgroundFillCount() < Least)
        formats.addBackgroundFill(Fill::No);
    while (formats.lineCount() < Least)
        formats.addLine(Outline::defaultLine());
    while (formats.effectCount() < Least)
        formats.addEffect(EffectList::defaultEffect());
    return formats;
}

ThemeDefObject *readDefault(ReadContext &c, const char *name)
{
    // Has to be the same name as in writeDefault, so that both work under the same key for this
    // kind of object.
    const KeptApart apart(c, name);
    auto object = std::make_unique<ThemeDefObject>();
    for (xml::Children child(c.xml); child.next();) {
        switch (c.xml.name()) {
        case "spPr"_x: {
            const ShapeLook look = readShapeLook(c);
            object->setGeometry2D(look.geometry);
            object->setFill(look.fill);
            object->setOutline(look.outline);
            object->setEffects(look.effects);
            object->setScene3D(look.scene3D);
            object->setShape3D(look.shape3D);
            break;
        }
        case "bodyPr"_x: {
            const auto frame = std::make_shared<TextFrameProperty>();
            readBodyProperties(c, *frame);
            object->setTextBoxProperty(frame);
            break;
        }
        case "lstStyle"_x: {
            const auto styles = zbase::adoptPtr<KTextInShapeStyles>(zbase::KComObject<KTextInShapeStyles>::create());
            // Only the sheet for TextTypeOther is filled, and writeDefault asks for that same one.
            // Another type here would lose the list style on writing.
            readListStyle(c, styles->ensureSheet(TextTypeOther));
            object->setLstStyle(styles.get());
            break;
        }
        case "style"_x: object->setStyle(readShapeStyle(c)); break;
        }
    }
    return object.release();
}

void writeDefault(WriteContext &c, const char *name, const ThemeDefObject &object)
{
    ShapeLook look;
    look.geometry = object.geometry2D();
    look.fill = object.fill();
    look.outline = object.outline();
    look.effects = object.effects();
    look.scene3D = object.scene3D();
    look.shape3D = object.shape3D();
    const KeptApart apart(c, name);
    c.xml.start(name);
    writeShapeLook(c, "a:spPr", look);
    // Without a text box property a default one is written, so the element is there in any case.
    writeBodyProperties(c, "a:bodyPr", object.textBoxProperty() ? *object.textBoxProperty() : TextFrameProperty());
    // Stays null when the object has no list style or when that doesn't offer IKTextStyles;
    // writeListStyle is called with it all the same.
    zav::KStyleSheet *sheet = nullptr;
    if (const auto styles = zbase::queryInterface<IKTextStyles>(object.lstStyle()))
        styles->GetStyleSheet(TextTypeOther, &sheet);
    writeListStyle(c, "a:lstStyle", sheet);
    writeShapeStyle(c, "a:style", object.style());
    c.xml.end();
}

}

ThemeColorScheme *readColorScheme(ReadContext &c)
{
    constexpr double Faint = 0.5; // people's marked words would be gone in such a design
    auto scheme = std::make_unique<ThemeColorScheme>();
    scheme->setName(c.xml.string("name"_x));
    for (xml::Children child(c.xml); child.next();) {
        for (const SchemeSlot &slot : kSlots) {
            if (isElement(c.xml, slot.element)) {
                Color color = readColorInside(c);
                // Raises opacity to one half at least: 0.2 becomes 0.5, while 0.8 stays. It is the
                // raised value that the scheme holds and that is later written.
                color.setOpacity(std::max(Faint, color.opacity()));
                scheme->setColor(slot.color, color);
                break;
            }
        }
    }
    // Completing happens here, so a colour scheme read from a file of its own through
    // SimpleThemeParse has all its colours too. The result is a new object for the caller; the one
    // read into is freed on return.
    return new ThemeColorScheme(completed(scheme.get()));
}

ThemeFontScheme *readFontScheme(ReadContext &c)
{
    // Font schemes are not completed. A missing majorFont or minorFont leaves what the constructor
    // set.
    auto scheme = std::make_unique<ThemeFontScheme>();
    scheme->setName(c.xml.string("name"_x));
    for (xml::Children child(c.xml); child.next();) {
        if (c.xml.name() == "majorFont"_x)
            scheme->setMajorFont(readFonts(c));
        else if (c.xml.name() == "minorFont"_x)
            scheme->setMinorFont(readFonts(c));
    }
    return scheme.release();
}

ThemeFormatScheme *readFormatScheme(ReadContext &c)
{
    auto scheme = std::make_unique<ThemeFormatScheme>();
    scheme->setName(c.xml.string("name"_x));
    for (xml::Children list(c.xml); list.next();) {
        // Kind and name are taken before the inner loop, because that moves the reader on to the
        // items and c.xml would then give their names instead. The name is copied into a byte
        // array for the same reason.
        const uint64_t kind = c.xml.name();
        const QByteArray name(c.xml.localName().data(), int(c.xml.localName().size()));
        int number = 0;
        for (xml::Children item(c.xml); item.next();) {
            // Builds a key from list and position, counted from 1 anew in each list: the second
            // fill gets "fillStyleLst2". writeFormatScheme builds the same keys from its own
            // index, so an item must keep its place between reading and writing.
            const KeptApart apart(c, name + QByteArray::number(++number));
            if (kind == "fillStyleLst"_x) {
                scheme->addFill(readFill(c));
            } else if (kind == "bgFillStyleLst"_x) {
                scheme->addBackgroundFill(readFill(c));
            } else if (kind == "lnStyleLst"_x) {
                scheme->addLine(readOutline(c));
            } else if (kind == "effectStyleLst"_x) {
                // An effect style without an effectLst still adds an entry, with the default
                // effect. Skipping it would shift the numbers of all styles after it.
                EffectList effects = EffectList::defaultEffect();
                // The effect is added only after its parts are read, so its number is one more
                // than the present count: 1 for the first style. The 3D scene and shape are filed
                // under that number, and writeFormatScheme fetches all three with one index.
                const int index = scheme->effectCount() + 1;
                for (xml::Children part(c.xml); part.next();) {
                    if (c.xml.name() == "effectLst"_x)
                        effects = readEffects(c);
                    else if (c.xml.name() == "scene3d"_x)
                        scheme->addScene3D(index, readScene3D(c));
                    else if (c.xml.name() == "sp3d"_x)
                        scheme->addShape3D(index, readShape3D(c));
                }
                scheme->addEffect(effects);
            }
        }
    }
    return scheme.release();
}

std::unique_ptr<ThemeBaseStyles> readThemeSchemes(ReadContext &c)
{
    auto styles = std::make_unique<ThemeBaseStyles>();
    for (xml::Children part(c.xml); part.next();) {
        switch (c.xml.name()) {
        case "clrScheme"_x: styles->setColorScheme(readColorScheme(c)); break;
        case "fontScheme"_x: styles->setFontScheme(readFontScheme(c)); break;
        case "fmtScheme"_x: {
            // readFormatScheme returns just what the file has, so the missing looks are added
            // here. The unique_ptr frees the object in between once its completed copy exists.
            const std::unique_ptr<ThemeFormatScheme> formats(readFormatScheme(c));
            styles->setFormatScheme(new ThemeFormatScheme(completed(formats.get())));
            break;
        }
        }
    }
    return styles;
}

/// Whether links are underlined; no published format has a place for it.
constexpr char kLinksExtension[] = "{7D41B9E3-58A6-4C0F-B2D7-90C3E1F64A85}";

static void readThemeExtensions(ReadContext &c, ITheme *theme)
{
    for (xml::Children extension(c.xml); extension.next();) {
        // The link setting lives in the base styles, so it can be taken in only once themeElements
        // has been read. Until then, even this extension is kept as it stands, like those of other
        // programs.
        if (c.xml.string("uri"_x) != QLatin1String(kLinksExtension) || !theme->baseStyles()) {
            keepElement(c, "theme/extLst");
            continue;
        }
        // Changes a copy of the base styles and sets it as a whole, which preserves the schemes
        // already read. An extension handled here isn't kept as well, or it would be written
        // twice.
        auto styles = std::make_unique<ThemeBaseStyles>(*theme->baseStyles());
        for (xml::Children links(c.xml); links.next();) {
            using Links = ThemeHyperlinkScheme;
            // Takes the attribute from whatever child the extension has, without looking at its
            // name. An absent attribute means underlined, the default that writeThemeExtensions
            // leaves unsaid.
            styles->setHyperlinkScheme(new Links(c.xml.boolean("underline"_x, true) ? Links::Underlined : Links::NotUnderlined));
        }
        theme->setBaseStyles(styles.release());
    }
}

static void writeThemeExtensions(WriteContext &c, const ThemeHyperlinkScheme *links)
{
    // Only links without underline need an entry; no scheme at all counts as underlined. With
    // nothing kept either, the list is left out rather than written empty.
    const bool isPlain = links && links->underline() == ThemeHyperlinkScheme::NotUnderlined;
    if (!isPlain && !hasKept(c, "theme/extLst"))
        return;
    c.xml.start("a:extLst");
    if (isPlain) {
        c.xml.start("a:ext").attribute("uri", kLinksExtension);
        c.xml.empty("links").attribute("xmlns", "urn:vyn:link").attribute("underline", "false");
        c.xml.end();
    }
    writeKept(c, "theme/extLst");
    c.xml.end();
}

void readTheme(ReadContext &c, ITheme *theme)
{
    theme->setName(reinterpret_cast<const char16_t *>(c.xml.string("name"_x).utf16()));
    for (xml::Children child(c.xml); child.next();) {
        switch (c.xml.name()) {
        case "themeElements"_x: theme->setBaseStyles(readThemeSchemes(c).release()); break;
        case "objectDefaults"_x:
            for (xml::Children object(c.xml); object.next();) {
                for (const DefaultKind &kind : kDefaults) {
                    if (isElement(c.xml, kind.element)) {
                        theme->setDefaultObject(kind.kind, readDefault(c, kind.element));
                        break;
                    }
                }
            }
            break;
        case "extLst"_x: readThemeExtensions(c, theme); break;
        // writeTheme puts these back between the object defaults and the extensions, where the
        // format wants them.
        default: keepElement(c, "theme"); // further colour schemes, own colours
        }
    }
    const ThemeBaseStyles *read = theme->baseStyles();
    // Schemes that were present are completed by now, so only a theme lacking one of them goes on.
    // A missing font scheme is no reason to, as writeFontScheme copes with null.
    if (read && read->colorScheme() && read->formatScheme())
        return;
    auto styles = read ? std::make_unique<ThemeBaseStyles>(*read) : std::make_unique<ThemeBaseStyles>();
    // The completed copy is made before the setter is called, so the old scheme can still be read
    // while it is being replaced.
    styles->setColorScheme(new ThemeColorScheme(completed(styles->colorScheme())));
    styles->setFormatScheme(new ThemeFormatScheme(completed(styles->formatScheme())));
    theme->setBaseStyles(styles.release());
}

SchemeColorMapping readColorMapping(const xml::Reader &xml)
{
    SchemeColorMapping mapping;
    for (const SchemeColorName *from = shmClrMap; from->name; ++from) {
        // An attribute that is absent gives a null string, which keeps the inner loop from
        // running. That colour then has the mapping it was constructed with, and so it does when
        // the word isn't in the table.
        const QString target = xml.string(xml::nameCode(from->name));
        for (const SchemeColorName *to = shmClrMap; to->name && !target.isNull(); ++to) {
            if (target == QLatin1String(to->name))
                mapping.setMapping(from->color, to->color);
        }
    }
    return mapping;
}

void writeColorMapping(xml::Writer &out, const SchemeColorMapping &mapping)
{
    // The table begins with the colours that are mapped.
    for (const SchemeColorName *source = shmClrMap; source->color != Color::PlaceholderColor; ++source) {
        // The loop ends at the placeholder colour and not at the null name, so the table must have
        // that entry, behind the colours that are mapped.
        const Color::SchemeColor target = mapping.mapColor(source->color);
        // Finds the first word in the table for the target colour; if several words share a
        // colour, the earlier one is written. A target without a word is written as the source's
        // own name, so no attribute is left out.
        const SchemeColorName *word = shmClrMap;
        while (word->name && word->color != target)
            ++word;
        out.attribute(source->name, word->name ? word->name : source->name);
    }
}

void writeColorScheme(WriteContext &c, const ThemeColorScheme *known)
{
    // Completed once more, as the scheme may be null or may not come from readColorScheme.
    const ThemeColorScheme colors = completed(known);
    c.xml.start("a:clrScheme").attribute("name", colors.nameText());
    for (const SchemeSlot &slot : kSlots) {
        c.xml.start(slot.element);
        writeColor(c, colors.getColor(slot.color));
        c.xml.end();
    }
    c.xml.end();
}

void writeFontScheme(WriteContext &c, const ThemeFontScheme *fonts)
{
    c.xml.start("a:fontScheme").attribute("name", fonts ? fonts->nameText() : QString());
    writeFonts(c.xml, "a:majorFont", fonts ? fonts->majorFont() : FontCollection());
    writeFonts(c.xml, "a:minorFont", fonts ? fonts->minorFont() : FontCollection());
    c.xml.end();
}

void writeFormatScheme(WriteContext &c, const ThemeFormatScheme *known)
{
    xml::Writer &out = c.xml;
    const ThemeFormatScheme formats = completed(known);
    // Serves both lists of fills, which differ only in the element name and the member that
    // fetches a fill. Numbers run from 1 to count, as in the scheme itself.
    const auto writeFills = [&](const char *name, int count, Fill (ThemeFormatScheme::*fillAt)(int) const) {
        out.start(name);
        for (int i = 1; i <= count; ++i) {
            // The sum goes from left to right: name + 2 first moves the pointer past "a:", then
            // the number is appended. "a:bgFillStyleLst" with i = 3 gives "bgFillStyleLst3", the
            // key used in readFormatScheme.
            const KeptApart apart(c, name + 2 + QByteArray::number(i));
            writeFill(c, (formats.*fillAt)(i));
        }
        out.end();
    };
    out.start("a:fmtScheme").attribute("name", formats.nameText());
    writeFills("a:fillStyleLst", formats.fillCount(), &ThemeFormatScheme::fillAt);
    out.start("a:lnStyleLst");
    for (int i = 1; i <= formats.lineCount(); ++i) {
        const KeptApart apart(c, "lnStyleLst" + QByteArray::number(i));
        writeOutline(c, "a:ln", formats.lineAt(i));
    }
    out.end();
    out.start("a:effectStyleLst");
    for (int i = 1; i <= formats.effectCount(); ++i) {
        const KeptApart apart(c, "effectStyleLst" + QByteArray::number(i));
        out.start("a:effectStyle");
        writeEffects(c, formats.effectAt(i));
        writeScene3D(c, formats.scene3dAt(i));
        writeShape3D(c, formats.shape3dAt(i));
        out.end();
    }
    out.end();
    // Comes last because the format prescribes fills, lines, effects and then background fills.
    writeFills("a:bgFillStyleLst", formats.backgroundFillCount(), &ThemeFormatScheme::backgroundFillAt);
    out.end();
}

void writeTheme(WriteContext &c, const ITheme *theme)
{
    xml::Writer &out = c.xml;
    out.start("a:theme").attribute("xmlns:a", "http://schemas.openxmlformats.org/drawingml/2006/main")
        .attribute("xmlns:r", "http://schemas.openxmlformats.org/officeDocument/2006/relationships")
        .attribute("name", theme->name() ? QString::fromUtf16(theme->name()) : QString());
    // An empty set of styles stands in for a missing one, so the three schemes are written for
    // every theme.
    const ThemeBaseStyles none, *styles = theme->baseStyles() ? theme->baseStyles() : &none;
    out.start("a:themeElements");
    writeColorScheme(c, styles->colorScheme());
    writeFontScheme(c, styles->fontScheme());
    writeFormatScheme(c, styles->formatScheme());
    out.end();

    out.start("a:objectDefaults");
    for (const DefaultKind &kind : kDefaults) {
        // Kinds without a default object are left out, but the element around them is written even
        // when empty.
        if (const ThemeDefObject *object = theme->defaultObject(kind.kind))
            writeDefault(c, kind.element, *object);
    }
    out.end();
    writeKept(c, "theme");
    writeThemeExtensions(c, styles->hyperlinkScheme());
    out.end();
}

}

namespace drawing {

namespace {

/// The theme's part of a package, or the file itself.
template <class Read>
auto readFromFile(const QString &file, IKDrawingDataMgr *pictures, const char *element, Read read)
    -> decltype(read(std::declval<dml::ReadContext &>()))
{
    const auto package = opc::Package::open(file);
    QByteArray markup;
    QString part;
    if (package) {
        package->leaveOutUnseen([](const zbase::ByteSourcePtr &) { return nullptr; });
        // The first part with a theme's content type is taken. A package may hold several, for
        // instance one per master, and the others are not looked at.
        for (const QString &name : package->partNames()) {
            if (package->contentType(name).endsWith(QLatin1String(".theme+xml"))) {
                part = name;
                markup = package->read(name);
                break;
            }
        }
    } else {
        // What can't be opened as a package is read as bare XML, up to 16 << 20 = 16777216 bytes.
        // If it can't be opened, markup stays empty and the result is null.
        QFile plain(file);
        // A theme without pictures is small.
        if (openToRead(plain))
            markup = plain.read(16 << 20);
    }
    xml::Reader xml(markup);
    if (!xml.readRoot())
        return nullptr;
    // Borrows the reader and the package, which live until this function returns, so read has to
    // finish its work with them before that. For a bare file the package is null and the part's
    // name empty.
    dml::ReadContext c { xml, package.get(), part, pictures };
    // People's own sets of fonts and colours lie in files without the rest of a theme.
    if (xml.localName() == element)
        return read(c);
    // In a whole theme the scheme lies one level further down, inside themeElements. The reader
    // stands on the scheme when read is called, just as it does for a file that has it as its
    // root.
    for (xml::Children child(xml); child.next();) {
        if (xml.name() != xml::nameCode("themeElements"))
            continue;
        for (xml::Children scheme(xml); scheme.next();) {
            if (xml.localName() == element)
                return read(c);
        }
    }
    return nullptr;
}

}

// Null when the file can't be read or has no such scheme; otherwise the new object belongs to the
// caller. The same holds for the two functions below.
ThemeColorScheme *SimpleThemeParse::readColorScheme(const QString &file)
{
    return readFromFile(file, nullptr, "clrScheme", dml::readColorScheme);
}

ThemeFontScheme *SimpleThemeParse::readFontScheme(const QString &file)
{
    return readFromFile(file, nullptr, "fontScheme", dml::readFontScheme);
}

ThemeFormatScheme *SimpleThemeParse::readFormatScheme(const QString &file, IKDrawingDataMgr *pictures)
{
    // The fills of a format scheme can be pictures, hence the manager. The lists come as the file
    // has them and may hold fewer than three looks.
    return readFromFile(file, pictures, "fmtScheme", dml::readFormatScheme);
}

}
