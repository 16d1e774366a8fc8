#pragma once
// The caret or selected text of a frame that is edited.
#include "core/layer/selection.h"
#include "core/text/text_range.h"

class KTxFilterHelper;

/// What is selected, and the units of movement.
enum TxSelectionType {
    TxSelNone = 0,
    TxSelCaret = 1,
    TxSelCaretAtLineEnd = 2,
    TxSelCharacters = 3, ///< from here on a range
    TxSelWords = 4,
    TxSelLines = 5,
    TxSelParagraphs = 6,
    TxSelOutlineUnit = 7,
    TxSelAll = 8, ///< to the end of the text, whose last line may be empty: nobody sees whether that is selected
};

struct IKTextSelectionChangeNotifyCenter : IUnknown {
    virtual void NotifySelectionChange() = 0;
};
Z_NAMED_IID(IKTextSelectionChangeNotifyCenter)

namespace drawing {

/// The caret or selected range in a frame that is edited, with its typing format.
/// Owned by the frame's layer; the counted face counts nothing.
class TextSelection : public AbstractSelectionImplBase,
                      public KTextRangeBase,
                      public IKTextSelectionChangeNotifyCenter {
public:
    explicit TextSelection(int id);
    ~TextSelection() override;

    HRESULT QueryInterface(const GUID &id, void **out) override;
    uint32_t AddRef() override { return 2; }
    uint32_t Release() override { return 1; }

    /// The fixed end.
    int getRef() const { return m_anchor; }
    /// The moving end.
    int getInsertion() const { return m_active; }
    HRESULT setTextRange(int ref, int insertion);
    HRESULT insertText(const WCHAR *text, int n, IKTextFont *font, int flag);

    TxSelectionType getTextSelectionType() const { return m_type; }
    void setTextSelectionType(int type);
    /// After it moved or its text changed. Bold letters are as much the whole text as they were before.
    void updateTextSelectionType();
    void setInverteRef(int pos) { m_inverteRef = pos; }

    /// The format for characters to be typed at the caret. Takes a reference.
    void setTempFont(IKTextFont *font);
    void releaseTempFont();
    bool hasTempFont() const { return bool(m_tempFont); }

    virtual HRESULT resetState();

    void setDrag(bool on) { m_drag = on; }
    /// The button went down on selected text; a drag may follow.
    void setPitch(bool on) { m_pitch = on; }
    bool isPitch() const { return m_pitch; }
    void setDbClick(bool on) { m_dbClick = on; }
    void setCapture(bool on) { m_capture = on; }
    bool isCapture() const { return m_capture; }
    /// Where up and down want to go, in twips; -1 unknown.
    void setXPos(int x) { m_xPos = x; }
    int getXPos() const { return m_xPos; }

    HRESULT GetTextFont(IKTextFont **out, int flag) override;
    using KTextRangeBase::GetTextFont;
    HRESULT SetTextFont(IKTextFont *font, int a, int b, int c) override;
    bool InTxEditting() override;
    void NotifySelectionChange() override;

    // --- As part of the document's chain of selections. The text is a leaf: nothing in it is a model.
    int getSelectModelCount() override { return 0; }
    AbstractModel *getSelectModel(int) override { return nullptr; }
    AbstractLayer *getActiveSubLayer() override { return nullptr; }
    AbstractLayer *getLayer() override { return m_layer; }
    void initLayer(AbstractLayer *layer) override;
    int getSelectionId() override { return m_id; }
    IMVCSelectionData *createSeletionDataCopy() override;
    void clearSelectionContent() override;
    bool hasSelectionContentInnerLayer() override { return m_type != TxSelNone; }
    void _selectModelInLeafActiveLayer(AbstractModel *, int) override { }
    bool _isModelSelectedSelf(AbstractModel *) override { return false; }
    void _deselectModelSelf(AbstractModel *) override { }

    /// Set while an editor works on this selection; asked for IKTextEdit.
    void setTextEdit(KTxFilterHelper *edit) { m_edit = edit; }
    /// Makes the frame's layer the one that the user works in.
    void activate();

private:
    bool isCaretOnly() const override { return m_anchor == m_active; }
    AbstractTextFrame *frame() const;

    int m_id;
    AbstractLayer *m_layer = nullptr;
    KTxFilterHelper *m_edit = nullptr;
    zbase::tv_stdptr<KTextFontBase> m_tempFont;
    TxSelectionType m_type = TxSelNone;
    int m_inverteRef = -1;
    int m_xPos = -1;
    bool m_drag = false, m_pitch = false, m_dbClick = false, m_capture = false;
};

}
