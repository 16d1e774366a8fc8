#pragma once
// The text frame of a shape: owns the text, knows its styles and how it is arranged.
#include "core/base/com_object.h"
#include "core/base/ptr.h"
#include "core/drawing/shape_face.h"
#include "core/drawing/text_face.h"
#include "core/layer/layer.h"
#include "core/layer/model.h"
#include "core/text/text_frame_property.h"

#include <QList>

class AbstractTextStream;
class KTextStreamBase;
struct IKBlipAtom;
struct IKDataLayer;
struct IKFontTable;
struct IKOMathMgr;
struct IKOMathSettings;
struct IKOMathTextFace;
struct IKPicBulletMgr;
struct IKTextStyles;
struct IKTransactionTool;
namespace zav {
class KStyleSheet;
}

/// Brings the frame's data up to date around a transaction.
struct IKDataSync {
    virtual HRESULT SyncBeforeStartTrans() = 0;
    virtual HRESULT SyncBeforeCommitTrans() = 0;

protected:
    ~IKDataSync() = default;
};

/// Asked when text changed its size.
struct ITextLayoutSync {
    virtual void syncTextLayout() = 0;

protected:
    ~ITextLayoutSync() = default;
};

/// Document-wide services for the texts of a slide. Implemented by the program.
struct IKTextEnv : IUnknown {
    virtual HRESULT GetFontTable(IKFontTable **out) = 0;
    virtual HRESULT GetPicBulletMgr(IKPicBulletMgr **out) = 0;
    virtual HRESULT Reserved3() = 0;
    virtual HRESULT Reserved4() = 0;
    virtual const WCHAR *GetDocumentText13() = 0;
    virtual const WCHAR *GetDocumentText14() = 0;
    virtual HRESULT GetEventHost(IUnknown **out) = 0;
    virtual HRESULT GetTextResource(IUnknown **out) = 0;
    /// Settings 0xE0010015 and 0xE0010016: titles and bodies fit themselves.
    virtual int GetAutoFitTitle() = 0;
    virtual int GetAutoFitBody() = 0;
    virtual HRESULT GetTextResource2(IUnknown **out, int flag) = 0;
    virtual HRESULT GetRights(int *first, int *second) = 0;
    virtual int GetUiLanguage() = 0;
    virtual int GetDefaultLanguage() = 0;
    /// color: 0x0008000n = scheme colour n.
    virtual HRESULT GetSchemeColor(uint32_t color, uint32_t *out) = 0;
};
Z_NAMED_IID(IKTextEnv)

/// Pictures of bullets, by index. Implemented by the program.
struct IKPicBulletMgr : IUnknown {
    virtual HRESULT GetBlip(int index, IKBlipAtom **out) = 0;
    virtual HRESULT AddBlip(IKBlipAtom *blip, int *index) = 0;
};
Z_IID(IKPicBulletMgr, "4E3CC08C-5A27-446A-A5C2-16DE422761A6")

namespace drawing {

class AbstractTextframeVisual;
class FontReference;

/// Child of its shape. Counted as a tree node; its IKTextFrame face counts nothing.
class AbstractTextFrame : public zbase::KNonAddRefReleaseUnknown<IKTextFrame>,
                          public AbstractAtomModel,
                          public DefaultLayer,
                          public AbstractTextFrameProperty,
                          public IKDataSync,
                          public ITextLayoutSync,
                          public IShapeContent {
public:
    AbstractTextFrame();
    ~AbstractTextFrame() override;

    HRESULT QueryInterface(const GUID &id, void **out) override;
    AbstractTextFrame *textFrameObject() override { return this; }
    AbstractTextFrameProperty *textFrameProperty() override { return this; }
    AbstractTextFrameProperty *GetTextFrameProperty() { return this; }
    const AbstractTextFrameProperty *GetTextFrameProperty() const { return this; }

    // --- The text
    /// The stream, made on first call; null when it cannot be made.
    virtual AbstractTextStream *ensureTextStream();
    /// Null while there is none.
    AbstractTextStream *textstream() const { return m_stream; }
    virtual bool hasText() const;
    /// The next call of ensureTextStream makes an empty one, in the store of the document that the frame lies in by
    /// then.
    void dropTextStream() { setTextStream(nullptr); }

    /// The sheets that the text's formats come from, nearest first.
    virtual QList<zav::KStyleSheet *> getTextStyleSheets();
    /// The frame's own list styles; null when it has none.
    virtual zav::KStyleSheet *getTextFrameStyleSheet();
    /// List styles that the shape brings along.
    virtual zav::KStyleSheet *getShapeTextStyleSheet();
    /// List styles that the text gets as its own once it is made.
    void setInitialStyles(IKTextStyles *styles);
    /// Takes over all properties of another frame or of a default.
    void setFrameProperties(const AbstractTextFrameProperty &other);

    /// The shape that shows the text: its parent, or the frame of the table that it stands in. Null without any.
    AbstractShape *hostShape() const;

    /// Its text can be read and changed.
    virtual bool isInUse() const { return !isFree(); }
    virtual bool isNormalTextFrame() const { return false; }
    virtual bool isPlaceHolder() const { return false; }
    virtual bool isPlaceHolderTitleOrSubTitle() const { return false; }

    // --- Services, without a reference; asked of the layer's surroundings
    virtual IKTextEnv *getTextEnv() const;
    virtual IThemeAgent *getTheme() const;
    virtual IKFontTable *getFontTable() const;
    IKTransactionTool *getTransactionTool() const;
    virtual IKOMathSettings *getOMathSettings() { return nullptr; }

    /// Made on first request; null without the mathematics library.
    IKOMathMgr *mathMgr();
    IKOMathTextFace *mathFace() const;
    /// The text holds at least one equation.
    bool isMath() const;
    using MathMgrMaker = IKOMathTextFace *(*)(AbstractTextFrame *frame, IKOMathMgr **manager);
    static void setMathMgrMaker(MathMgrMaker maker);

    // --- Tree
    int getModelType() const override;
    int getLayerType() const override;
    ZavAtomPtr &getAtom(int index) override;
    AbstractSelection *createSelection(int id) override;
    virtual bool is3DFollowParent() const { return false; }
    virtual Shape3D getTextFrameShape3D() { return shape3DProperties(); }
    void notifyModelChanging(unsigned hint) override;
    void notifyModelChanged(unsigned hint) override;
    /// The visual in the active pane, made on first call.
    AbstractTextframeVisual *textVisual();
    AbstractModel *cloneContent(AbstractShape *host) override;

    // --- IKTextFrame
    bool HasText() const override { return hasText(); }
    bool IsEquation() const override;
    bool HasTextService() const override { return m_stream != nullptr; }
    HRESULT AttatchText(ITextStream *text) override;
    ITextStream *GetTextStream() const override;
    HRESULT GetTextRange(IKTextRange **out) override;
    HRESULT GetTextBoxPad(RECT &pad) const override;
    HRESULT SetTextBoxPad(const RECT &pad) override;
    HRESULT GetMargin(RECT &margin) const override;
    HRESULT GetOffset(RECT &offset) const override;
    HRESULT GetHorizontalAnchor(int *anchor) const override;
    HRESULT SetHorizontalAnchor(int anchor) override;
    HRESULT GetVerticalAnchor(int *anchor) const override;
    HRESULT SetVerticalAnchor(int anchor) override;
    HRESULT GetOrientation(int *orientation) const override;
    HRESULT SetOrientation(int orientation) override;
    HRESULT GetWrapText(int *wrap) const override;
    HRESULT SetWrapText(int wrap) override;
    HRESULT GetAutoSize(int *mode) const override;
    HRESULT SetAutoSize(int mode) override;
    HRESULT AutoFit(int a, int b) override;
    HRESULT GetShadingColor(uint32_t *color, void *reserved) const override;

    HRESULT SyncBeforeStartTrans() override { return S_OK; }
    HRESULT SyncBeforeCommitTrans() override { return S_OK; }
    void syncTextLayout() override;

protected:
    const ZavAtomPtr &frameRecord() const override { return m_data; }
    TextFrameData *editFrameData() override;
    /// The stream of this kind of frame, with a reference for the caller; null when it cannot be made.
    virtual KTextStreamBase *createTextStream(IKDataLayer *layer);
    /// Takes over the reference of a new stream, bound to this frame.
    void setTextStream(AbstractTextStream *stream);
    AbstractTextStream *m_stream = nullptr;

private:
    ZavAtomPtr m_data;
    zbase::tv_stdptr<zav::KStyleSheet> m_shapeSheet;
    std::unique_ptr<FontReference> m_shapeFont; ///< that the sheet was made for
    zbase::tv_stdptr<IKTextStyles> m_initialStyles;
    IKOMathTextFace *m_math = nullptr;
    IKOMathMgr *m_mathMgr = nullptr;
};

/// The frame of plain shapes; its stream is a KTextStreamBase without additions.
class TextFrame : public AbstractTextFrame {
public:
    bool isNormalTextFrame() const override { return true; }
};

}
