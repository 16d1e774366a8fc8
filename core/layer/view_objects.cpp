/*
 * Makes the small objects of a view and keeps their state, while a widget does the showing. Caret,
 * cursor and scroll bar setters store a value and announce it only when it differs, so the
 * listener reads the state back from the object. The timer keeps just the ids of what runs and
 * leaves the clockwork to whatever clock was set. The rubber band keeps a list of drawers it does
 * not own, paints them and asks the view to repaint where they were and are. The functions at the
 * end build these objects for the caller.
 */
#include "core/layer/view_objects.h"

#include "core/layer/rubber_band.h"
#include "core/layer/view.h"
#include "core/paint/painter_ext.h"

#include <QGuiApplication>
#include <QStyleHints>
#include <QVector>

#include <algorithm>

namespace {

// Half a blink in milliseconds, used when no application object can be asked.
constexpr int DefaultBlinkTime = 500;

/// A view object that tells its widget when a value changed.
template <class I> class ViewObject : public KCoreObject<I> {
protected:
    // Equal values stay silent, so a widget that writes back what it has just read starts no
    // endless round of news.
    template <class T> void change(T &value, const T &fresh)
    {
        if (value == fresh)
            return;
        // Stored before the news goes out, because the listener reads the new value from this
        // object.
        value = fresh;
        announce();
    }
    // The news carries no value, only the sender. It lives on the stack, so a listener must not
    // keep its address.
    void announce()
    {
        zavNotify notify(NotifyViewState, this);
        this->FireCoreNotify(&notify);
    }
};

class Caret : public ViewObject<ICaret> {
    Z_MAP_BEGIN(Caret)
    Z_ITEM(ICaret)
    Z_ITEM(IKCoreObject)
    Z_MAP_END
public:
    // Qt gives the whole cycle, on and off together, while this class keeps half of it: 1060
    // becomes 530. Zero or less means no blinking and is kept as 0.
    Caret()
    {
        const int flash = qGuiApp ? QGuiApplication::styleHints()->cursorFlashTime() : 2 * DefaultBlinkTime;
        m_blink = flash > 0 ? flash / 2 : 0;
    }

    HRESULT get_Visible(int32_t *out) override { return give(out, m_visible); }
    // Any nonzero value becomes 1, so 1 followed by 5 is no change and fires nothing.
    HRESULT put_Visible(int32_t value) override { return take(m_visible, value != 0); }
    HRESULT get_Left(int32_t *out) override { return give(out, m_left); }
    HRESULT put_Left(int32_t value) override { return take(m_left, value); }
    HRESULT get_Top(int32_t *out) override { return give(out, m_top); }
    HRESULT put_Top(int32_t value) override { return take(m_top, value); }
    HRESULT get_Width(int32_t *out) override { return give(out, m_width); }
    HRESULT put_Width(int32_t value) override { return take(m_width, value); }
    HRESULT get_Height(int32_t *out) override { return give(out, m_height); }
    HRESULT put_Height(int32_t value) override { return take(m_height, value); }
    HRESULT get_Value(int32_t *out) override { return give(out, m_blink); }
    HRESULT put_Value(int32_t value) override { return take(m_blink, value); }

private:
    static HRESULT give(int32_t *out, int32_t value)
    {
        if (!out)
            return E_POINTER;
        *out = value;
        return S_OK;
    }
    // Every setter ends here. Each field is announced by itself, so moving the caret both across
    // and down fires twice, and the first news shows the new left with the old top.
    HRESULT take(int32_t &value, int32_t fresh)
    {
        change(value, fresh);
        return S_OK;
    }

    int32_t m_visible = 0, m_left = 0, m_top = 0, m_width = 1, m_height = 20, m_blink;
};

class Cursor : public ViewObject<ICursor> {
    Z_MAP_BEGIN(Cursor)
    Z_ITEM(ICursor)
    Z_ITEM(IKCoreObject)
    Z_MAP_END
public:
    // A request made while locked is dropped, not put off: unlocking leaves the shape that was set
    // before the lock. The lock holds back neither visibility nor refresh.
    void setCursor(int id) override
    {
        if (!m_locked)
            change(m_id, id);
    }
    int cursor() const override { return m_id; }
    void setVisible(bool visible) override { change(m_visible, visible); }
    bool isVisible() const override { return m_visible; }
    // Capture state and last position are notes for other code to read. They change nothing on the
    // screen and so are stored without news.
    void setCaptureState(int state) override { m_capture = state; }
    int captureState() const override { return m_capture; }
    void setLastPosition(const POINT &point) override { m_last = point; }
    POINT lastPosition() const override { return m_last; }
    void lock() override { m_locked = true; }
    void unlock() override { m_locked = false; }
    // Fires although nothing changed, for when the widget has to apply the same state again.
    void refresh() override { announce(); }

private:
    int m_id = CursorDefault;
    int m_capture = 0;
    bool m_visible = true, m_locked = false;
    POINT m_last;
};

class Timer : public ViewObject<ITimer> {
    Z_MAP_BEGIN(Timer)
    Z_ITEM(ITimer)
    Z_ITEM(IKCoreObject)
    Z_MAP_END
public:
    // The id counts as running only once the clock has accepted it. A refused start still uses up
    // its number: if 1 runs and 2 is refused, the next is 3, so ids are not handed out twice.
    int start(int milliseconds) override
    {
        const int id = ++m_lastId;
        if (!m_clock || !m_clock->startClock(this, id, milliseconds))
            return -1;
        m_running.append(id);
        return id;
    }
    // Unknown ids, those stopped before and the -1 of a failed start are not in the list and do
    // nothing.
    void stop(int id) override
    {
        if (m_running.removeOne(id) && m_clock)
            m_clock->stopClock(this, id);
    }
    void setClock(ITimerClock *clock) override
    {
        // Must come before the new clock is stored, since stop() speaks to the clock that m_clock
        // still names. Each stop() takes its id out of the list even without a clock, so the loop
        // ends.
        while (!m_running.isEmpty())
            stop(m_running.last());
        m_clock = clock;
    }

private:
    ITimerClock *m_clock = nullptr;
    // Ids that were started and not yet stopped; an expiry does not remove them here.
    QVector<int> m_running;
    int m_lastId = 0;
};

class ScrollBar : public ViewObject<IKScrollBar> {
    Z_MAP_BEGIN(ScrollBar)
    Z_ITEM(IKScrollBar)
    Z_ITEM(IKCoreObject)
    Z_MAP_END
public:
    int minimum() const override { return m_minimum; }
    void setMinimum(int value) override { change(m_minimum, value); }
    int maximum() const override { return m_maximum; }
    void setMaximum(int value) override { change(m_maximum, value); }
    int value() const override { return m_value; }
    // Not clamped: limits, page size and value are stored independently, and whoever sets them
    // keeps them in step.
    void setValue(int value) override { change(m_value, value); }
    int lineStep() const override { return m_lineStep; }
    void setLineStep(int value) override { change(m_lineStep, value); }
    int pageStep() const override { return m_pageStep; }
    void setPageStep(int value) override { change(m_pageStep, value); }
    int pageSize() const override { return m_pageSize; }
    void setPageSize(int value) override { change(m_pageSize, value); }
    bool isVisible() const override { return m_visible; }
    void setVisible(bool visible) override { change(m_visible, visible); }
    bool isEnabled() const override { return m_enabled; }
    void setEnabled(bool enabled) override { change(m_enabled, enabled); }
    // Zero, the initial value, means that nobody has reported a thickness yet. Setting it fires no
    // news, unlike the other values.
    int thickness(int otherwise) const override { return m_thickness > 0 ? m_thickness : otherwise; }
    void setThickness(int pixels) override { m_thickness = pixels; }

private:
    int m_minimum = 0, m_maximum = 0, m_value = 0, m_lineStep = 1, m_pageStep = 1, m_pageSize = 0, m_thickness = 0;
    bool m_visible = true, m_enabled = true;
};

// Invariant: a drawer's band points here exactly while the list has an entry for it. Attach,
// detach and the destructor change both sides together.
class RubberBand : public IKRubberBand {
    Z_MAP_BEGIN(RubberBand)
    Z_ITEM(IKRubberBand)
    Z_MAP_END
public:
    // The view is kept as a bare pointer and used for painting and for each repaint, so it must
    // outlive this use.
    explicit RubberBand(IKView *view)
        : m_view(view)
    {
    }
    // Drawers may live longer than the band; without this they would later detach from a band that
    // is gone.
    virtual ~RubberBand()
    {
        for (const Entry &entry : m_drawers)
            entry.drawer->band = nullptr;
    }

    // A drawer belongs to one band at a time, so it leaves its former one first, which also clears
    // what it drew there. Attaching asks for no paint; that takes a repaint().
    void attach(IRubberDrawer *drawer) override
    {
        if (!drawer || drawer->band == this)
            return;
        if (drawer->band)
            drawer->band->detach(drawer);
        drawer->band = this;
        m_drawers.append({ drawer, {}, false });
    }

    void repaint() override
    {
        for (Entry &entry : m_drawers)
            invalidate(entry);
    }

    void detach(IRubberDrawer *drawer) override
    {
        if (!drawer || drawer->band != this)
            return;
        drawer->band = nullptr;
        // Always found, as the test of band above has shown that the drawer is in the list.
        const auto found = std::find_if(m_drawers.begin(), m_drawers.end(), [drawer](const Entry &one) { return one.drawer == drawer; });
        // Copied, since erasing ends the life of the entry that the iterator points to.
        const Entry entry = *found;
        m_drawers.erase(found);
        // What it drew last must go; it is not asked again.
        if (entry.drawn)
            update(entry.area);
    }

    void paint(zpt::PainterExt *painter) override
    {
        IKViewportService *viewport = m_view->GetViewportService();
        for (int i = 0; i < m_drawers.size(); ++i) {
            // Remembers where this paint puts the drawer, so that a later repaint() or detach()
            // can clear that place even after the bounds have changed.
            m_drawers[i].drawn = true;
            m_drawers[i].area = m_drawers[i].drawer->bounds();
            // Saved for each drawer anew, so that neither the viewport's preparation nor one
            // drawer's settings reach the next.
            zpt::GraphicsStorer state(painter->painter());
            if (viewport)
                viewport->PreparePainter(painter, 0);
            m_drawers[i].drawer->draw(painter);
        }
    }

    bool isEmpty() const override { return m_drawers.isEmpty(); }

private:
    struct Entry {
        IRubberDrawer *drawer;
        QRect area; ///< of the last paint; null means anywhere
        bool drawn;
    };

    // A drawer not painted yet needs only its present bounds. One painted before also needs its
    // old place cleared. If either place is unknown, the whole view is asked for once and nothing
    // else.
    void invalidate(const Entry &entry)
    {
        const QRect now = entry.drawer->bounds();
        if (now.isNull() || (entry.drawn && entry.area.isNull())) {
            update({});
            return;
        }
        // Apart, since their union may span half the slide.
        if (entry.drawn)
            update(entry.area);
        update(now);
    }

    /// Null means everything.
    void update(const QRect &area)
    {
        zavInvalidateNotify notify(NotifyInvalidate, m_view, drawing::QRect2RECT(area));
        notify.arg = InvalidateBandOnly;
        m_view->FireCoreNotify(&notify);
    }

    IKView *m_view;
    QVector<Entry> m_drawers;
};

// Shared by the factories below; further arguments go to the object's constructor.
template <class Object, class I, class... Arguments> HRESULT create(I **out, Arguments... arguments)
{
    if (!out)
        return E_POINTER;
    *out = zbase::KComObject<Object>::create(arguments...);
    return *out ? S_OK : E_OUTOFMEMORY;
}

}

HRESULT _zav_CreateCaret(IKView *, ICaret **out)
{
    return create<Caret>(out);
}

// The view is not passed on: caret, cursor, timer and scroll bar know nothing of their owner and
// reach it only through their news.
HRESULT _zav_CreateCursor(IKView *, ICursor **out)
{
    return create<Cursor>(out);
}

HRESULT _zav_CreateTimer(IKCoreObject *, ITimer **out)
{
    return create<Timer>(out);
}

HRESULT _zav_CreateScrollbar(IKView *, IKScrollBar **out)
{
    return create<ScrollBar>(out);
}

// The one object here that is given its view, because it sends its repaint requests through it.
HRESULT _zav_CreateRubberBand(IKView *view, IKRubberBand **out)
{
    return create<RubberBand>(out, view);
}

HRESULT _zav_CreatePlayWindows(IKView *, IUnknown **out)
{
    *out = nullptr;
    return E_NOTIMPL;
}

HRESULT IKView::QueryService(const GUID &, void **out)
{
    *out = nullptr;
    return E_NOINTERFACE;
}
