/*
 * Holds the state of the bars over a show and announces its changes, so that widgets can follow.
 * Setters go through change(), which is silent when nothing changes; Restart() and Refresh() can
 * announce without a change.
 */
#pragma once
// What is known of the small bars over a running show. Their widgets follow it.
#include "core/base/core_object.h"
#include "core/base/notify_codes.h"
#include "vyn/api/interfaces/faces.h"

template <class Face, int VisibleCode> class KVShowToolBar : public KCoreObject<Face> {
    Z_MAP_BEGIN(KVShowToolBar)
    Z_ITEM(Face)
    Z_ITEM(IKCoreObject)
    Z_MAP_END
public:
    void SetVisible(int visible) override { change(&m_visible, visible, VisibleCode); }
    int IsVisible() override { return m_visible; }

protected:
    virtual ~KVShowToolBar() = default;
    void announce(int code)
    {
        zavNotify notify(code, this);
        this->FireCoreNotify(&notify);
    }
    // The value is replaced before the notification goes out, so a listener that asks the bar
    // reads the new one.
    void change(int *value, int wanted, int code)
    {
        if (std::exchange(*value, wanted) != wanted)
            announce(code);
    }

private:
    int m_visible = 0;
};

class KVCountDownToolBar : public KVShowToolBar<IKCountDownToolBar, NotifyCountDownBarVisible> {
public:
    // SetVisible(1) would be silent on a bar that is already visible, so that case announces by
    // itself. Listeners hear the same code either way.
    void Restart() override
    {
        if (IsVisible())
            announce(NotifyCountDownBarVisible);
        else
            SetVisible(1);
    }
};

class KVReheraseToolBar : public KVShowToolBar<IKRehearsalToolBar, NotifyRehearsalBarVisible> {
public:
    void SetState(int state) override { change(&m_state, state, NotifyRehearsalBarState); }
    int GetState() override { return m_state; }
    void Refresh() override { announce(NotifyRehearsalBarRefresh); }

private:
    int m_state = Running;
};
