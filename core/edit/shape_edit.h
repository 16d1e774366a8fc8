#pragma once
#include "core/edit/uil_base.h"
#include "core/layer/msg_handler.h"

#include <QElapsedTimer>
#include <QList>
#include <QPoint>

#include <functional>

struct NamedText;

namespace drawing {
class AbstractTextframeVisual;
}

/// The selection handler of a drawing: selects, starts the tools for what is pressed, enters text, opens menus.
/// Keys move, delete and walk through the shapes. Programs refine it.
class KShapeEdit : public KSelectionUil, public KUilBase, public IRubberDrawer {
public:
    KShapeEdit();
    ~KShapeEdit() override;

    /// Runs before anything else, after the layer control is set.
    virtual void zimpFinalConstruct() { }
    HRESULT Init(AbstractLayerControl *control);

    HRESULT QueryInterface(const GUID &id, void **out) override;
    uint32_t AddRef() override = 0;
    uint32_t Release() override = 0;

    bool HitControlHandleTypeUil(ZAV_MouseEvent event, ZAV_ShiftState shift, QPointF point) override;
    void OnFocusLeave() override;
    void OnSelectionChange() override;
    HRESULT OnPaint(zpt::PainterExt *painter, paintRecord *record) override;
    HRESULT OnMouse(ZAV_MouseEvent event, ZAV_ShiftState shift, int x, int y) override;
    HRESULT OnKeyboard(ZAV_KeyEvent event, ULONG key, ZAV_ShiftState shift) override;
    HRESULT OnWideChar(ULONG character) override;

    // Hooks
    /// The right button was released over the selection. NotHandled without a selection.
    virtual HRESULT OnRButtonUp(ZAV_ShiftState shift, int x, int y, int flag);
    /// May text of the selected shapes be edited? S_OK enters it.
    virtual HRESULT enterEdit(IKShapeRange *range);
    /// All text of the selected shape is selected: what is typed or pasted next takes its place.
    /// isForLetter: nobody has seen yet which member of a group it goes to, so its words stay.
    bool enterWholeText(bool isForLetter = false);
    virtual bool canOpenVBAView(drawing::AbstractShape *) { return false; } ///< for add-ons
    virtual HRESULT _onTextFrameDoubleClick(drawing::AbstractShape *shape, int x, int y);

    HRESULT draw(zpt::PainterExt *painter) override { return S_OK; }

private:
    HRESULT hover(ZAV_ShiftState shift, int x, int y);
    bool isHandle(const ZavHitTest &hit) const;
    HRESULT press(ZAV_MouseEvent event, ZAV_ShiftState shift, int x, int y);
    HRESULT click(ZAV_ShiftState shift, int x, int y);
    QPointF pointIn(const drawing::AbstractTextframeVisual *text, int x, int y) const;
    bool isOnText(drawing::AbstractShape *shape, int x, int y) const;
    /// The selected shape, or the member of a selected group in which people write next. Null where none takes text.
    drawing::AbstractShape *writtenShape() const;
    /// Goes on with the text under the pointer. S_FALSE when there is none.
    HRESULT editTextAt(drawing::AbstractShape *shape, int x, int y, ZAV_ShiftState shift);
    HRESULT startTool(ZAV_MouseEvent event, ZAV_ShiftState shift, int x, int y);
    HRESULT onArrow(ULONG key, ZAV_ShiftState shift);
    HRESULT nudge(ULONG key, ZAV_ShiftState shift);
    /// A run of the same changes is one step: a held key would push all else out of the history.
    HRESULT changeByKey(const NamedText &name, const std::function<HRESULT()> &change);
    HRESULT selectNext(bool backwards);
    HRESULT leaveGroup();
    HRESULT showMenu();

    drawing::AbstractShape *m_pressed = nullptr; ///< selected before the press, so the click decides
    bool m_pressedBody = false; ///< not one of the handles that were seen
    drawing::AbstractShape *m_pressedMember = nullptr; ///< of a group that this press selected; only compared
    QPoint m_pressedAt;
    struct {
        uint32_t step = 0; ///< that the last one went into
        const char *name = nullptr; ///< a literal
        QList<drawing::AbstractShape *> shapes; ///< only compared
        QElapsedTimer last;
    } m_run; ///< of changes by key
};
