#pragma once
// Which fonts a presentation has to bring along, and which of their characters it uses.
#include "core/base/ptr.h"
#include "core/text/font_table.h"

#include <map>
#include <set>

struct IPresentation;

/// What embedFonts() of a presentation answers when its file keeps the fonts that came along, and needs no others.
constexpr int OnlyBroughtFonts = 2;
/// The same while the file alone says that it takes along all that its texts use: it may come from somebody who wants to have them.
constexpr int FontsAsFileSays = 3;

/// One for each save, while the presentation's own fonts are in use.
class KVynEmbedFontExp {
public:
    class UsedCharSet {
    public:
        /// Nothing to add means that the whole font is needed, whatever comes later.
        void add(const QString &text);
        bool isWhole() const { return m_isWhole; }
        const std::set<uint> &characters() const { return m_characters; }

    private:
        std::set<uint> m_characters;
        bool m_isWhole = false;
    };

    explicit KVynEmbedFontExp(IPresentation *presentation);
    /// takesInstalled: also those that the presentation didn't bring.
    KVynEmbedFontExp(IPresentation *presentation, bool takesInstalled);

    /// All texts of the presentation, masters and notes included.
    void CachUsedFonts();

    /// By their numbers in the presentation's table of fonts.
    const std::map<int, UsedCharSet> &UsedFonts() const { return m_used; }
    /// The characters in use, in order; empty when the font is needed as a whole.
    QString GetSubSetStr(int font) const;
    /// It shows letters that the fonts of the texts lack, and no text names it. Some of these are huge: nobody wants all of one.
    bool isLender(int font) const { return m_lenders.count(font); }
    QString fontName(int font) const;

    /// Every machine has these.
    static bool isIgnoreFont(const QString &name);
    /// The font is installed and may be handed on.
    static bool CanEmbed(const QString &name);

private:
    bool isWanted(int font);
    void AddCacheChar(int font, const QString &text);
    void addLenders();

    IPresentation *m_presentation;
    const bool m_takesInstalled;
    zbase::tv_stdptr<IKFontTable> m_fonts;
    std::map<int, bool> m_decided; ///< asking for a font's rights takes time
    std::map<int, UsedCharSet> m_used;
    std::map<int, std::set<uint>> m_letters; ///< of texts in any font
    std::set<int> m_lenders;
};
