#pragma once
// What commands, dialogs and scripts do to letters beyond setting single properties.
#include "core/drawing/effect.h"
#include "core/text/text_target.h"

/// One step of the commands that make letters larger or smaller; twips.
int stepFontSize(int size, bool larger);

/// The letters of texts. Changes belong into the caller's step, and leave fitting to editAndFit. They answer S_FALSE when
/// there was nothing to change.
class IKFontInfo {
public:
    /// Bits; Larger wins.
    enum Direction { Larger = 1, Smaller = 2 };
    enum Script { Latin, EastAsian, Complex, Other };

    explicit IKFontInfo(TextTarget text)
        : m_text(std::move(text))
    {
    }

    bool CanChangeFontSize(int direction) const;
    /// Each run from its own size; of text that was shrunk to fit, from the size that is seen.
    HRESULT ChangeFontSize(int direction) const;
    /// What is seen afterwards, in points.
    HRESULT SetFontSize(double points, AtCaret atCaret = AtCaret::Word) const;
    /// That all letters share as they are seen, in twips; 0 when they differ.
    int shownFontSize() const;
    /// Of a line of the smallest letters, in points: what "single" comes to in an exact distance.
    double GetMinLineHeight() const;

    /// S_FALSE, and effects stay as they were, when letters differ.
    HRESULT GetEffectList(drawing::EffectList *effects) const;
    HRESULT SetEffectList(const drawing::EffectList &effects) const;

    /// Sets the faces of those scripts that the text is written in. A face is named by itself, or by an id of the text's
    /// font table or of the theme.
    HRESULT ApplyFont(int id, const QString &name) const;
    HRESULT SetSymbolFont(const QString &name) const;
    // Out-parameters stay as they were when letters differ; an id may be null.
    /// By the script of the letters, at a caret by the language. Empty when letters of several scripts have different faces.
    HRESULT GetFontName(int *id, QString *name) const;
    /// Of one script, whatever the letters are.
    HRESULT GetScriptFontName(int *id, QString *name, Script script) const;

    HRESULT SetLanguageID(int language) const { return setNumber(Chp::Language, language); }
    HRESULT SetAltLanguageID(int language) const { return setNumber(Chp::AltLanguage, language); }

    /// Letters look as their paragraph's style says; languages and equations stay.
    HRESULT ClearFormats() const;
    /// What makes text decorative goes.
    HRESULT ClearWordArt() const;

private:
    HRESULT setNumber(uint32_t property, int value) const;

    const TextTarget m_text;
};

/// The font in which letters show Thai: their own for such scripts, else what the theme has for Thai. -1 when there is none.
int resolveThaiFontId(ITextStream *stream, IKTextFont *font);
/// The slots (Chp) that hold symbol fonts: without them a "µ" would be an "m", or nothing.
QList<uint32_t> txSignFonts(IKTextFont *font);
/// By which language a run is shown and checked.
int txLanguageOf(IKTextFont *font);
