#pragma once
// What the tools of a pane have in common: whom they talk to, and the order in which they are asked.
#include "core/base/ptr.h"
#include "core/layer/msg_handler.h"

#include <QVector>

class KVynUilControl;
class VynAbstractDocumentControl;
class VynDocumentSelection;
struct IKDocumentWindowInfo;
struct IKPaneInfo;
struct IKPresentationInfo;
struct IKSectionsStateInfo;
struct IKTransactionTool;
struct IKVynView;
struct IKVynWindow;
struct IPresentation;
struct ISelectionEventHost;

/// The surroundings of a pane. Borrowed: they live as long as it does.
struct UilHostBinding {
    VynAbstractDocumentControl *document = nullptr;
    IKVynView *view = nullptr;
    IKPaneInfo *pane = nullptr;
    IKVynWindow *window = nullptr;
    IKDocumentWindowInfo *windowInfo = nullptr;
    IKSectionsStateInfo *sections = nullptr;
    ISelectionEventHost *selectionEvents = nullptr;
    IKPresentationInfo *presentationInfo = nullptr;
    IPresentation *presentation = nullptr;
    IKTransactionTool *undo = nullptr;

    /// Of the pane's window.
    VynDocumentSelection *selection() const;
    /// Somebody went elsewhere: the next copy of a shape doesn't go on as the last one was placed.
    void leaveEquidistancePaste() const;
};
/// E_FAIL for a pane that stands alone, without a window and its document.
HRESULT uilBindHost(UilHostBinding *binding, VynAbstractDocumentControl *document);

/// Asks its members one after the other. Before them it shows what a press would do, by cursor and tip, and starts the
/// tool that belongs to what is pressed.
class KVynHandlerCombination : public KSelectionUil {
public:
    explicit KVynHandlerCombination(KVynUilControl *control);
    /// Takes a reference.
    void AddHandler(IKMsgHandler *handler) { m_members.append(handler); }

    HRESULT OnPaint(zpt::PainterExt *painter, paintRecord *record) override;
    HRESULT OnMouse(ZAV_MouseEvent event, ZAV_ShiftState shift, int x, int y) override;
    HRESULT OnKeyboard(ZAV_KeyEvent event, ULONG key, ZAV_ShiftState shift) override;
    HRESULT OnWideChar(ULONG character) override;
    HRESULT OnCommand(const GUID *group, ULONG id, ULONG option, void *arguments) override;
    HRESULT OnNotify(ULONG code, ZVALUE w, ZVALUE l) override;
    HRESULT OnTouchGesture(tagZAV_TouchGesture *gesture) override;

private:
    template <class Call>
    HRESULT askMembers(Call call);
    void showWhatIsHit(ZAV_ShiftState shift, int x, int y);

    KVynUilControl *m_control;
    QVector<zbase::tv_stdptr<IKMsgHandler>> m_members;
};

/// Base of the members.
class KVynHandleBase : public KMsgHandler<IKMsgHandler> {
public:
    explicit KVynHandleBase(KVynUilControl *control);

protected:
    const UilHostBinding &host() const;
    KVynUilControl *const m_control;
};

/// Opens a menu of the main window by its name; the point is twips of the pane.
HRESULT showPopupMenu(const UilHostBinding &host, const QString &name, int x, int y);
/// A long touch is a click with the right button.
HRESULT rightClickOnLongTouch(IKMsgHandler *handler, const tagZAV_TouchGesture &gesture);
