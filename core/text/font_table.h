#pragma once
// The fonts that a document names, and what stands for them on this machine.
#include "core/base/name_places.h"
#include "core/base/unknown.h"
#include "core/text/embedded_fonts.h"

#include <QString>
#include <QVector>
#include <array>
#include <memory>

struct IKDocument;
struct ITheme;
namespace drawing {
class IThemeAgent;
class ThemeBaseStyles;
class ThemeFontScheme;
}

/// A font family as documents describe it.
struct TxFontFamilyName {
    uint8_t pitchAndFamily = 0;
    uint8_t flags = 0; ///< bit 0: a default font of the document
    uint8_t charSet = 0; ///< 2 = symbol, 134 = simplified Chinese
    uint8_t panose[10] = {};
    uint32_t unicodeSubsets[4] = {};
    uint32_t codePages[2] = {};
    WCHAR faceName[256] = {};

    TxFontFamilyName() = default;
    explicit TxFontFamilyName(const QString &name, uint8_t charSet = 0);
    QString name() const { return QString::fromUtf16(faceName); }
    /// Cut to 255 characters.
    void setName(const QString &name);
    /// What the record tells about the letters, as TxFonts::Kind.
    uint8_t kind() const;
};

struct TxFontFamilyNameEx : TxFontFamilyName {
    using TxFontFamilyName::TxFontFamilyName;
    int alternate = -1; ///< entry that stands for this one, -1 = not looked for or none
    bool substituted = false; ///< the family is not installed
};

/// Font ids are indexes into this table, or theme references (see TxThemeFont).
struct IKFontTable : IUnknown {
    /// The entry with this face name, made when there is none. Names compare without regard to case.
    virtual HRESULT Add(const TxFontFamilyName &family, int *index) = 0;
    virtual HRESULT GetAt(int index, TxFontFamilyName *out) = 0;
    virtual int Count() = 0;
};
Z_NAMED_IID(IKFontTable)

/// The id that a font of one table has in another, where it is added when new. Theme references mean the same everywhere.
int translatedFont(int id, IKFontTable *from, IKFontTable *to);

struct IKFontTableEx : IKFontTable {
    virtual HRESULT GetAtEx(int index, TxFontFamilyNameEx *out) = 0;
    /// style: bit 0 bold, bit 1 italic. Embedded fonts answer the name under which the face was loaded.
    virtual HRESULT GetAtForStyle(int index, int style, TxFontFamilyName *out) = 0;
    virtual bool IsUsableFont(const WCHAR *name) = 0;
    virtual bool isEmbeddedFont(const WCHAR *name) = 0;
};
Z_NAMED_IID(IKFontTableEx)

class KFontTable : public IKFontTableEx {
    Z_MAP_BEGIN(KFontTable)
    Z_ITEM(IKFontTable)
    Z_ITEM(IKFontTableEx)
    Z_MAP_END
public:
    void zimpFinalConstruct() { }

    HRESULT Add(const TxFontFamilyName &family, int *index) override;
    HRESULT GetAt(int index, TxFontFamilyName *out) override;
    int Count() override { return m_entries.size(); }
    HRESULT GetAtEx(int index, TxFontFamilyNameEx *out) override;
    HRESULT GetAtForStyle(int index, int style, TxFontFamilyName *out) override;
    bool IsUsableFont(const WCHAR *name) override;
    bool isEmbeddedFont(const WCHAR *) override { return false; }

    /// The index of a name, added when new.
    int indexOf(const QString &name);

    /// What the document has for its texts besides installed fonts. Of those that are in use while texts come out of another
    /// document, it takes what they name.
    void bring(std::shared_ptr<const TxEmbeddedFonts::OfDocument> fonts);
    /// Null without a table.
    static std::shared_ptr<const TxEmbeddedFonts::OfDocument> broughtTo(IKFontTable *table);
    /// What texts call their font here while they come out of the document whose fonts are in use. Where this document brought another one
    /// of that name, theirs gets a number: texts keep their letters, as a stranger's 1 may look like a 9.
    QString nameHere(const QString &name) const;
    /// It took some, and nobody has decided since whether its file is to hold fonts.
    bool hasBorrowed() const { return m_hasBorrowed; }
    void settleBorrowed() { m_hasBorrowed = false; }
    /// Empty where neither the document nor people brought the font.
    QString broughtFamily(const QString &name, int style) const;

    /// The user's substitute for an entry, by index.
    void SetMatchFamilyIndex(int entry, int substitute);
    void ClearRenderFontCache(int entry);
    void SetDocument(IKDocument *document) { m_document = document; }

    /// The family that texts of this entry are drawn with: the entry's own, its substitute, or the user's choice.
    QString renderFamily(int index, int style);

    static void _LoadPrivateFont(const WCHAR *name);
    int _CheckFontFamilySzName(const WCHAR *name) const;

protected:
    virtual ~KFontTable() = default;

    /// Looks for a substitute among names that the program knows; 1 when entry->alternate was set.
    virtual int findAlternateFont(TxFontFamilyNameEx *) { return 0; }
    virtual int _GetSysFamily(const WCHAR *name, WCHAR *family, void *signature, uint8_t *panose);

    IKDocument *m_document = nullptr;

private:
    void borrow(const QString &name, const QString &there);

    bool m_hasBorrowed = false;
    std::shared_ptr<const TxEmbeddedFonts::OfDocument> m_brought = TxEmbeddedFonts::none();
    QVector<TxFontFamilyNameEx> m_entries;
    NamePlaces m_places;
    QVector<std::array<QString, 4>> m_rendered; ///< by entry and style; empty = not looked up
    int m_generation = 0; ///< of the installed fonts that they were looked up in
};

/// Font ids that follow the theme: high half 1 major, 2 minor; low half the script.
namespace TxThemeFont {
constexpr int MajorLatin = 0x10001, MajorComplex = 0x10002, MajorAsian = 0x10003;
constexpr int MinorLatin = 0x20001, MinorComplex = 0x20002, MinorAsian = 0x20003;
constexpr bool isReference(int id) { return id > 0xFFFF; }
/// "+mn-lt" and its kind; null for another id.
QString name(int id);
}

/// Non-zero when the system has the family; family must hold 256 characters.
int KFT_GetSysFamily(const WCHAR *name, WCHAR *family, void *signature = nullptr, uint8_t *panose = nullptr);
/// The first installed font for equations; 0 when there is none.
int KFT_GetMathFont(WCHAR *name);

/// One face of an installed family.
struct KFTFace {
    int unitsPerEm = 0;
    int styleFlags = 0; ///< bit 0: a real bold face
    std::shared_ptr<class QRawFont> font;
};
int KFT_GetFace(const WCHAR *name, int style, KFTFace *face);
void KFT_ReleaseFace(KFTFace *face);
/// Non-zero when the face is installed.
int _zav_KFT_GetFace(const WCHAR *name, int style, KFTFace *face);
void _zav_KFT_ReleaseFace(KFTFace *face);
int _zav_KFT_Is_CJKFont(const KFTFace &face);

/// Resolves a theme reference to an entry of the table, added when new; -1 when the theme names no font.
int _TxFontFamilyParse(int id, drawing::IThemeAgent *theme, IKFontTable *table, int language);
int _TxFontFamilyParse(int id, const drawing::ThemeFontScheme *scheme, IKFontTable *table, int language);
/// As soon as a document has a theme: no text may have named its fonts when others come that bear their names, nor when those of the
/// theme's own document are no longer in use. True where the theme calls some otherwise now.
bool addThemeFonts(drawing::ThemeBaseStyles *styles, IKFontTable *table);
void addThemeFonts(ITheme *theme, IKFontTable *table);
/// What a theme calls the script of a language, such as "Hans"; empty for Latin.
QString _TxMatchLanguageScript(int language);
/// "+mn-lt" and its kind to a font id; E_INVALIDARG for a plain name.
HRESULT __TxParseSchemeName(const QString &name, int *id);

bool __IsCjk(int language);
inline bool _IsCjk(int language) { return __IsCjk(language); }
