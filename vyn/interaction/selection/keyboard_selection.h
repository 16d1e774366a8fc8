#pragma once
#include "vyn/interaction/control/handler_chain.h"

/// Keys that nobody took before: they go from page to page, and in lists of pages add and delete them.
class KVynKeyboardSelectHandle : public KVynHandleBase {
public:
    /// edits: the pane is a list of pages; otherwise it shows one.
    KVynKeyboardSelectHandle(KVynUilControl *control, bool edits)
        : KVynHandleBase(control)
        , m_edits(edits)
    {
    }

    HRESULT OnKeyboard(ZAV_KeyEvent event, ULONG key, ZAV_ShiftState shift) override;
    /// Who types over a slide without a title means the title.
    HRESULT OnWideChar(ULONG character) override;

private:
    HRESULT move(bool forward, int step, bool extend);
    HRESULT moveByRow(bool forward, bool extend);
    /// Headers of sections are places, too.
    HRESULT moveThroughSections(bool forward, int columns);
    HRESULT moveSideways(bool forward, bool extend);
    HRESULT moveToEnd(bool last, bool extend);
    bool meansPages() const;
    HRESULT copyFormat();
    HRESULT moveSlides(int places);
    HRESULT enter();
    /// To the next text that the layout wants, behind the last one to a new slide.
    HRESULT goOn();
    HRESULT selectShape(bool last);
    HRESULT showMenu();
    HRESULT writeTitleOfSelected(ULONG character);

    const bool m_edits;
};

/// In panes without a list of slides: masters of notes and handouts.
class KVynNotesKeyboardSelectHandle : public KVynHandleBase {
public:
    using KVynHandleBase::KVynHandleBase;
    HRESULT OnKeyboard(ZAV_KeyEvent event, ULONG key, ZAV_ShiftState shift) override;
};
