#pragma once
// Small services around texts that the whole program shares.
#include "core/base/unknown.h"
#include "core/drawing/theme.h"
#include "core/store/property_bag.h"
#include "core/text/text_stream_face.h"

#include <QMap>
#include <QString>

#include <atomic>
#include <functional>

class KTextFontBase;
class KTextParaBase;
struct IKDataLayer;

// --- Fonts and the theme

/// The fonts that the text's theme names; null without a theme.
const drawing::ThemeFontScheme *_GetFontScheme(ITextStream *stream);
/// The face that a theme reference stands for; E_INVALIDARG for other ids.
HRESULT _ParseFontId(int id, const drawing::ThemeFontScheme *scheme, BSTR *name);
/// Language of the keyboard for text of that script class.
HRESULT _TxGetCurrentInputLangID(int *language, int scriptClass, int reserved);

// --- Texts

/// A fresh font becomes a working copy of the format (null: an empty one), with all that it looks things up in.
void txPrepareFont(KTextFontBase *font, zav::KPropertyBag *format, const QList<zav::KStyle *> &styles, IKFontTable *table,
    drawing::IThemeAgent *theme, uint32_t language);

/// Changes the paragraphs that the range touches. edit: false leaves one as it is.
HRESULT txEditParagraphs(AbstractTextStream *text, const TxBeanGCPRange &range, const std::function<bool(KTextParaBase *)> &edit);
/// How the lines of a paragraph run; whoever writes or paints them elsewhere asks here.
bool txRunsToLeft(KTextParaBase *para);
/// Gives a paragraph the other direction. Its text stays at its own beginning.
HRESULT txTurnParagraph(KTextParaBase *para, bool toLeft);
/// Columns of a text follow each other as its first paragraph runs. Files may say otherwise until somebody turns or begins it.
void txTurnColumns(AbstractTextStream *text);
/// Its lines go to the right with their table, and back. Only letters say how they run, or the parts of telephone numbers would change places.
void txBeginText(AbstractTextStream *text, bool atRight);
/// Twips, whatever the frame does to make the text fit.
int txLargestLetter(AbstractTextStream *text);
/// Whether any of them belongs to a script that runs to the left.
bool txHasLettersToLeft(const QString &text);

enum class TxReading { Unknown, ToRight, ToLeft };
/// How people read the lines of a text; null has none.
TxReading txReading(AbstractTextStream *text);
/// How they read a line that has no paragraph yet, or never gets one. One that begins with a foreign name belongs to those above it.
bool txIsReadToLeft(const QString &line, const std::function<TxReading()> &above = [] { return TxReading::Unknown; });
/// New letters say in which direction their paragraphs are read, unless somebody turned them, and in which language their words
/// are. What they took the place of no longer does.
void txFollowLetters(AbstractTextStream *text, const TxBeanGCPRange &added, const QString &gone = {});
/// As long as it lives, texts come in that belong together, as cells of a table do: these are all their letters.
class TxComingTogether {
public:
    explicit TxComingTogether(const QString &letters);
    ~TxComingTogether();
    TxComingTogether(const TxComingTogether &) = delete;

private:
    const QString m_outer;
};
/// Holds texts of which all begin at one side, however they are read.
struct ITextColumn {
    virtual bool beginsAtRight() const = 0;

protected:
    ~ITextColumn() = default;
};

/// Documents whose texts follow each other: who begins one goes on as before.
struct ITextsBefore {
    /// The nearest one with letters that people read before this one, or beside it; null when there is none.
    virtual AbstractTextStream *textBefore(const AbstractTextStream *begun) const = 0;
    /// Some letters of Chinese, Japanese or Korean texts around this one, the nearest first.
    virtual QString asianLettersAround(const AbstractTextStream *text) const = 0;

protected:
    ~ITextsBefore() = default;
};

/// Numbers that a document gives out once.
class TxIdAllocOperator {
public:
    int next() { return ++m_last; }
    /// An id that was read from a file.
    void use(int id) { m_last = qMax(int(m_last), id); }

private:
    std::atomic<int> m_last { 0 };
};

/// Shapes single texts.
struct ITxUniscribe : IUnknown {
    /// Width in the units of the font's size.
    virtual double Measure(const QString &text, const QString &fontName, double size) = 0;
    /// The composed form, as a font shows letters with their marks.
    virtual QString Compose(const QString &text) = 0;
};
Z_NAMED_IID(ITxUniscribe)

/// Named sets of text formats that a canvas keeps.
class KTextStyleSet {
public:
    explicit KTextStyleSet(IKDataLayer *layer)
        : m_layer(layer)
    {
    }
    zav::KPropertyBag *style(const QString &name) const { return m_styles.value(name).get(); }
    void setStyle(const QString &name, zav::KPropertyBag *bag) { m_styles.insert(name, zav::KPropertyBagRef(bag)); }
    IKDataLayer *layer() const { return m_layer; }

private:
    IKDataLayer *m_layer;
    QMap<QString, zav::KPropertyBagRef> m_styles;
};

// --- At the end of the program, or when memory is short
