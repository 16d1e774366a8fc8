#pragma once
// Formats of characters and paragraphs as working copies: nothing changes until they are stored in a text.
#include "core/base/unknown.h"
#include "core/store/property_bag.h"
#include "core/text/text_stream_face.h"

#include <QList>

class QColor;
struct IKDataLayer;
namespace drawing {
class EffectList;
class Fill;
class Outline;
}

/// Fill, outline and effects of characters.
struct IArtTextFont : IUnknown {
    virtual drawing::Fill GetTextFill() = 0;
    virtual HRESULT SetTextFill(const drawing::Fill &fill) = 0;
    virtual drawing::Outline GetTextOutline() = 0;
    virtual HRESULT SetTextOutline(const drawing::Outline &outline) = 0;
    virtual drawing::EffectList GetTextEffects() = 0;
    virtual HRESULT SetTextEffects(const drawing::EffectList &effects) = 0;
};
Z_NAMED_IID(IArtTextFont)

/// The format of characters. Getters write through pointers. inherited: 0 = set by the run itself.
struct IKTextFont : IArtTextFont {
    enum NameSlot { Latin = 0, Asian = 1, Complex = 2, Other = 3 };

    virtual ZVALUE GetPropA(uint32_t id, int *inherited) = 0;
    virtual ZVALUE GetProp2(uint32_t id, int *inherited, int *isDefault) = 0;
    virtual ZVALUE GetPropSelf(uint32_t id) = 0;
    virtual HRESULT SetPropA(uint32_t id, ZVALUE value, int flag) = 0;

    virtual HRESULT GetBold(int *on) = 0;
    virtual HRESULT SetBold(int on) = 0;
    virtual HRESULT GetItalic(int *on) = 0;
    virtual HRESULT SetItalic(int on) = 0;
    virtual HRESULT GetUnderline(int *on) = 0;
    virtual HRESULT SetUnderline(int on) = 0;
    virtual HRESULT GetUnderlineType(int *type) = 0;
    virtual HRESULT SetUnderlineType(int type) = 0;
    virtual HRESULT GetShadow(int *on) = 0;
    virtual HRESULT SetShadow(int on) = 0;
    virtual HRESULT GetEmboss(int *on) = 0;
    virtual HRESULT SetEmboss(int on) = 0;
    /// Twips.
    virtual HRESULT GetSize(int *size) = 0;
    virtual HRESULT SetSize(int size) = 0;
    /// New text for the caller.
    virtual HRESULT GetName(BSTR *name, int slot) = 0;
    virtual HRESULT SetName(const WCHAR *name, int slot) = 0;
    /// A fraction of the size, negative below the line.
    virtual HRESULT GetPosition(float *fraction) = 0;
    virtual HRESULT SetPosition(float fraction) = 0;
    /// 1/100 point.
    virtual HRESULT GetSpacing(float *spacing) = 0;
    virtual HRESULT SetSpacing(float spacing) = 0;
    virtual HRESULT GetKerning(float *size) = 0;
    virtual HRESULT SetKerning(float size) = 0;
    virtual HRESULT GetSmallCaps(int *on) = 0;
    virtual HRESULT SetSmallCaps(int on) = 0;
    virtual HRESULT GetAllCaps(int *on) = 0;
    virtual HRESULT SetAllCaps(int on) = 0;
    virtual HRESULT GetStrikeThrough(int *on) = 0;
    virtual HRESULT SetStrikeThrough(int on) = 0;
    virtual HRESULT GetDoubleStrikeThrough(int *on) = 0;
    virtual HRESULT SetDoubleStrikeThrough(int on) = 0;
    virtual HRESULT GetEqualizeCharHeight(int *on) = 0;
    virtual HRESULT SetEqualizeCharHeight(int on) = 0;
    virtual int GetLanguageID(int *inherited = nullptr) = 0;
    virtual HRESULT SetLanguageID(int language) = 0;
    virtual int GetAltLanguageID(int *inherited = nullptr) = 0;
    virtual HRESULT SetAltLanguageID(int language) = 0;

    /// The action settings of the run, without a reference.
    virtual ZVALUE GetHyperlink() = 0;
    virtual HRESULT SetHyperlink(ZVALUE actions) = 0;
    virtual bool HasTextAction() = 0;
    virtual bool TextActionTriggered() = 0;
    virtual int GetActionPercent() = 0;

    virtual HRESULT GetDuplicate(IKTextFont **out) = 0;
    /// Removes everything but the listed properties.
    virtual HRESULT ClearAll(const QList<uint32_t> &keep = QList<uint32_t>()) = 0;
    virtual HRESULT ClearOMath() = 0;
};
Z_IID(IKTextFont, "B4B4C2D2-D198-430F-83CF-03E0A6E48871")

/// The format of a paragraph. Spacing comes as points or lines, told by its flag.
struct IKTextPara : IUnknown {
    /// Both flags are 0 when the paragraph sets the property itself.
    virtual ZVALUE GetPropA(uint32_t id, int *inherited, int *isDefault) = 0;
    virtual HRESULT SetPropA(uint32_t id, ZVALUE value, int flag) = 0;
    /// What the styles say.
    virtual ZVALUE GetStyleProp(uint32_t id, int *missing) = 0;

    virtual HRESULT GetAlignment(int *alignment) = 0;
    virtual HRESULT SetAlignment(int alignment) = 0;
    virtual HRESULT GetTextAlign(int *align) = 0;
    virtual HRESULT SetTextAlign(int align) = 0;
    virtual HRESULT GetOutline(int *level) = 0;
    virtual HRESULT SetOutline(int level) = 0;
    virtual HRESULT GetListType(int *type, void *reserved) = 0;
    virtual HRESULT SetListType(int type) = 0;
    virtual HRESULT GetVisible(int *on) = 0;
    virtual HRESULT SetVisible(int on) = 0;
    virtual HRESULT GetBulletChar(int *character) = 0;
    virtual HRESULT SetBulletChar(int character) = 0;
    /// New text for the caller.
    virtual HRESULT GetBulletFont(BSTR *name) = 0;
    virtual HRESULT SetBulletFont(const WCHAR *name, int flag) = 0;
    virtual HRESULT GetBulletColor(ZVALUE *holder) = 0;
    virtual HRESULT SetBulletColor(ZVALUE holder) = 0;
    /// 1.0 = size of the text.
    virtual HRESULT GetBulletPercent(float *factor) = 0;
    virtual HRESULT SetBulletPercent(float factor) = 0;
    /// The pair that names a list entry of the stream; -1 = none.
    virtual HRESULT GetNoLineNumber(int *number, int *flag) = 0;
    virtual HRESULT SetNoLineNumber(int number, int flag) = 0;
    virtual HRESULT GetLineSpacing(float *amount, int *inLines) = 0;
    virtual HRESULT SetLineSpacing(float amount, int inLines) = 0;
    virtual HRESULT GetSpaceBefore(float *amount, int *inLines) = 0;
    virtual HRESULT SetSpaceBefore(float amount, int inLines) = 0;
    virtual HRESULT GetSpaceAfter(float *amount, int *inLines) = 0;
    virtual HRESULT SetSpaceAfter(float amount, int inLines) = 0;
    virtual HRESULT GetHangingPunctuation(int *on) = 0;
    virtual HRESULT SetHangingPunctuation(int on) = 0;
    virtual HRESULT GetFarEastLineBreakControl(int *on) = 0;
    virtual HRESULT SetFarEastLineBreakControl(int on) = 0;
    virtual HRESULT GetWordWrap(int *on) = 0;
    virtual HRESULT SetWordWrap(int on) = 0;
    /// Points.
    virtual HRESULT SetLeftIndent(float points) = 0;
    /// The place where the first line starts, in points; stored relative to the left indent.
    virtual HRESULT SetFirstLineIndent(float points) = 0;
    /// As stored.
    virtual int GetCoreLeftIndent() = 0;
    /// The place where the first line starts, in twips.
    virtual int GetCoreFirstLineIndent() = 0;
    virtual HRESULT ClearAll() = 0;
};
Z_NAMED_IID(IKTextPara)

/// What both kinds of format share: own properties, and the styles behind them.
class KTextPropBase {
public:
    virtual ~KTextPropBase() = default;

    /// The own bag without a reference; null when there is nothing to store because it was written elsewhere.
    virtual zav::KPropertyBag *GetProperty() { return m_bag.get(); }
    void SetProperty(zav::KPropertyBag *bag) { m_bag = zav::KPropertyBagRef(bag); }
    void SetFontTable(IKFontTable *table);
    void SetTheme(drawing::IThemeAgent *theme) { m_theme = theme; }
    void SetStyleList(const QList<zav::KStyle *> &styles) { m_styles = styles; }
    const QList<zav::KStyle *> &styleList() const { return m_styles; }
    IKFontTable *fontTable() const { return m_fontTable; }
    drawing::IThemeAgent *theme() const { return m_theme; }

    virtual HRESULT ClearProp(uint32_t id);
    /// As ClearProp, and a font face takes its script partners along.
    virtual HRESULT ClearProp2(uint32_t id);
    HRESULT ClearProps(const QList<uint32_t> &ids);
    /// Appends the ids of all own values; answers the length of the list.
    virtual int GetSelfProps(QList<uint32_t> &ids);
    virtual int IsPapStyle() { return 0; }

    void zimpFinalConstruct() { }
    void zimpFinalRelease() { SetFontTable(nullptr); }

protected:
    /// Own value, else that of the nearest style, else the default.
    ZVALUE resolve(uint32_t id, int *inherited, int *isDefault) const;

    zav::KPropertyBagRef m_bag;
    QList<zav::KStyle *> m_styles; ///< borrowed from their sheets
    IKFontTable *m_fontTable = nullptr;
    drawing::IThemeAgent *m_theme = nullptr;
};

/// Subclasses change what a text shows, or where its formats are written, by overriding GetPropA and SetPropA alone:
/// everything else goes through these two.
class KTextFontBase : public KTextPropBase, public IKTextFont {
    Z_MAP_BEGIN(KTextFontBase)
    Z_ITEM(IKTextFont)
    Z_ITEM(IArtTextFont)
    Z_MAP_END
public:
    KTextFontBase();

    HRESULT Init(IKDataLayer *layer, drawing::AbstractTextFrame *frame);
    drawing::AbstractTextFrame *textFrame() const { return m_frame; }
    void SetGlobalLCID(uint32_t language) { m_language = language; }
    uint32_t globalLCID() const { return m_language; }
    void SetGCPRange(const TxBeanGCPRange &range) { m_range = range; }
    const TxBeanGCPRange &gcpRange() const { return m_range; }
    /// 0: the selection keeps this font as its typing format.
    virtual int IsFontStyle() { return 0; }
    virtual HRESULT Clone(KTextFontBase **out);

    /// Colours and underlining of the run's hyperlink, when it has its own.
    virtual bool GetHlinkClr(QColor *) { return false; }
    virtual bool GetFolHlinkClr(QColor *) { return false; }
    virtual bool GetHlinkUnderline(int &) { return false; }

    ZVALUE GetPropA(uint32_t id, int *inherited) override;
    ZVALUE GetProp2(uint32_t id, int *inherited, int *isDefault) override;
    ZVALUE GetPropSelf(uint32_t id) override;
    HRESULT SetPropA(uint32_t id, ZVALUE value, int flag) override;

    drawing::Fill GetTextFill() override;
    HRESULT SetTextFill(const drawing::Fill &fill) override;
    drawing::Outline GetTextOutline() override;
    HRESULT SetTextOutline(const drawing::Outline &outline) override;
    drawing::EffectList GetTextEffects() override;
    HRESULT SetTextEffects(const drawing::EffectList &effects) override;

    HRESULT GetBold(int *on) override;
    HRESULT SetBold(int on) override;
    HRESULT GetItalic(int *on) override;
    HRESULT SetItalic(int on) override;
    HRESULT GetUnderline(int *on) override;
    HRESULT SetUnderline(int on) override;
    HRESULT GetUnderlineType(int *type) override;
    HRESULT SetUnderlineType(int type) override;
    HRESULT GetShadow(int *on) override;
    HRESULT SetShadow(int on) override;
    HRESULT GetEmboss(int *on) override;
    HRESULT SetEmboss(int on) override;
    HRESULT GetSize(int *size) override;
    HRESULT SetSize(int size) override;
    HRESULT GetName(BSTR *name, int slot) override;
    HRESULT SetName(const WCHAR *name, int slot) override;
    HRESULT GetPosition(float *fraction) override;
    HRESULT SetPosition(float fraction) override;
    HRESULT GetSpacing(float *spacing) override;
    HRESULT SetSpacing(float spacing) override;
    HRESULT GetKerning(float *size) override;
    HRESULT SetKerning(float size) override;
    HRESULT GetSmallCaps(int *on) override;
    HRESULT SetSmallCaps(int on) override;
    HRESULT GetAllCaps(int *on) override;
    HRESULT SetAllCaps(int on) override;
    HRESULT GetStrikeThrough(int *on) override;
    HRESULT SetStrikeThrough(int on) override;
    HRESULT GetDoubleStrikeThrough(int *on) override;
    HRESULT SetDoubleStrikeThrough(int on) override;
    HRESULT GetEqualizeCharHeight(int *on) override;
    HRESULT SetEqualizeCharHeight(int on) override;
    int GetLanguageID(int *inherited = nullptr) override;
    HRESULT SetLanguageID(int language) override;
    int GetAltLanguageID(int *inherited = nullptr) override;
    HRESULT SetAltLanguageID(int language) override;

    ZVALUE GetHyperlink() override;
    HRESULT SetHyperlink(ZVALUE actions) override;
    bool HasTextAction() override;
    bool TextActionTriggered() override { return false; }
    int GetActionPercent() override { return 100; }

    HRESULT GetDuplicate(IKTextFont **out) override;
    HRESULT ClearAll(const QList<uint32_t> &keep = QList<uint32_t>()) override;
    HRESULT ClearOMath() override;

protected:
    HRESULT getInt(uint32_t id, int *out);
    HRESULT getFlag(uint32_t id, int value, int *out);

    drawing::AbstractTextFrame *m_frame = nullptr;
    TxBeanGCPRange m_range;
    uint32_t m_language = 0;
};

class KTextParaBase : public KTextPropBase, public IKTextPara {
    Z_MAP_BEGIN(KTextParaBase)
    Z_ITEM(IKTextPara)
    Z_MAP_END
public:
    KTextParaBase();

    virtual HRESULT Clone(KTextParaBase **out);
    /// The list type itself; the other form writes it.
    int GetListType(int *inherited);

    ZVALUE GetPropA(uint32_t id, int *inherited, int *isDefault) override;
    HRESULT SetPropA(uint32_t id, ZVALUE value, int flag) override;
    ZVALUE GetStyleProp(uint32_t id, int *missing) override;

    HRESULT GetAlignment(int *alignment) override;
    HRESULT SetAlignment(int alignment) override;
    HRESULT GetTextAlign(int *align) override;
    HRESULT SetTextAlign(int align) override;
    HRESULT GetOutline(int *level) override;
    HRESULT SetOutline(int level) override;
    HRESULT GetListType(int *type, void *reserved) override;
    HRESULT SetListType(int type) override;
    HRESULT GetVisible(int *on) override;
    HRESULT SetVisible(int on) override;
    HRESULT GetBulletChar(int *character) override;
    HRESULT SetBulletChar(int character) override;
    HRESULT GetBulletFont(BSTR *name) override;
    HRESULT SetBulletFont(const WCHAR *name, int flag) override;
    HRESULT GetBulletColor(ZVALUE *holder) override;
    HRESULT SetBulletColor(ZVALUE holder) override;
    HRESULT GetBulletPercent(float *factor) override;
    HRESULT SetBulletPercent(float factor) override;
    HRESULT GetNoLineNumber(int *number, int *flag) override;
    HRESULT SetNoLineNumber(int number, int flag) override;
    HRESULT GetLineSpacing(float *amount, int *inLines) override;
    HRESULT SetLineSpacing(float amount, int inLines) override;
    HRESULT GetSpaceBefore(float *amount, int *inLines) override;
    HRESULT SetSpaceBefore(float amount, int inLines) override;
    HRESULT GetSpaceAfter(float *amount, int *inLines) override;
    HRESULT SetSpaceAfter(float amount, int inLines) override;
    HRESULT GetHangingPunctuation(int *on) override;
    HRESULT SetHangingPunctuation(int on) override;
    HRESULT GetFarEastLineBreakControl(int *on) override;
    HRESULT SetFarEastLineBreakControl(int on) override;
    HRESULT GetWordWrap(int *on) override;
    HRESULT SetWordWrap(int on) override;
    HRESULT SetLeftIndent(float points) override;
    HRESULT SetFirstLineIndent(float points) override;
    int GetCoreLeftIndent() override;
    int GetCoreFirstLineIndent() override;
    HRESULT ClearAll() override;

private:
    HRESULT getInt(uint32_t id, int *out);
    HRESULT getSpace(uint32_t id, float *amount, int *inLines);
};

/// Plain formats over a bag (null: an empty one).
HRESULT _TxCreateTextFont(zav::KPropertyBag *bag, const QList<zav::KStyle *> &styles, IKFontTable *table,
    drawing::IThemeAgent *theme, uint32_t language, KTextFontBase **out);
HRESULT _TxCreateTextPara(zav::KPropertyBag *bag, const QList<zav::KStyle *> &styles, IKFontTable *table,
    KTextParaBase **out);

/// Hanging indent in twips that a bullet needs at this size.
int _TxGetFirstIndentByFontSize(double points, int numbered, int wide);
