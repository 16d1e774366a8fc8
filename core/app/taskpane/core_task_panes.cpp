/*
 * Holds the state of the task panes and announces its changes to listeners. The collection makes a
 * pane the first time its type is asked for and returns the same one afterwards. Setters store the
 * new value before they send the notification, so a listener that reads back sees the new state.
 * Which pane is active is known to the collection, and a pane asks it there.
 */
#include "core/app/taskpane/core_task_panes.h"

#include "core/base/strings.h"

namespace {

class TaskPane : public KCoreObject<IKTaskPane> {
    Z_MAP_BEGIN(TaskPane)
    Z_ITEM(IKTaskPane)
    Z_ITEM(IKCoreObject)
    Z_MAP_END
public:
    explicit TaskPane(int type)
        : m_type(type)
    {
    }
    int GetType() override { return m_type; }
    HRESULT GetCaption(BSTR *caption) override
    {
        if (!caption)
            return E_POINTER;
        *caption = bstrFrom(m_caption);
        return S_OK;
    }
    HRESULT SetCaption(const WCHAR *caption) override
    {
        m_caption = toQString(caption);
        announce(NotifyTaskPaneUpdate);
        return S_OK;
    }
    BOOL GetVisible() override { return m_visible; }
    void SetVisible(BOOL visible) override
    {
        // Any nonzero BOOL counts as true, so 2 on a visible pane is no change and sends nothing.
        if (m_visible == (visible != 0))
            return;
        m_visible = visible;
        announce(NotifyVisible);
    }
    // The collection may still name a hidden pane as its active item, so visibility is tested too.
    // Reference item 0 is cast unchecked and must be the collection or null.
    BOOL GetActive() override
    {
        auto *panes = static_cast<IKTaskPanes *>(GetReferenceItem(0));
        return panes && panes->GetActivePane() == this && m_visible;
    }
    void Activate() override
    {
        // Shown first, because GetActive() is false for a hidden pane.
        SetVisible(true);
        _Active();
    }
    BOOL GetEnabled() override { return m_enabled; }
    void SetEnabled(BOOL enabled) override
    {
        if (m_enabled == (enabled != 0))
            return;
        m_enabled = enabled;
        announce(NotifyEnabled);
    }
    IUnknown *GetObjParam() override { return m_object.get(); }
    // Does not compare: setting the same object again still asks for a refresh.
    void SetObjParam(IUnknown *param) override
    {
        m_object = param;
        Update();
    }
    IUnknown *GetEnvParam() override { return m_environment.get(); }
    void SetEnvParam(IUnknown *param) override
    {
        m_environment = param;
        Update();
    }
    void Update() override { announce(NotifyTaskPaneUpdate); }
    // Lets go of both parameters even if someone still holds the pane itself.
    void _OnDestroy() override
    {
        m_object.reset();
        m_environment.reset();
    }

private:
    void announce(int code)
    {
        zavNotify notify(code, this);
        FireCoreNotify(&notify);
    }
    int m_type;
    QString m_caption;
    zbase::tv_stdptr<IUnknown> m_object, m_environment;
    bool m_visible = false, m_enabled = true;
};

class TaskPanes : public KCoreObjectVector<IKTaskPanes, IKTaskPane> {
    Z_MAP_BEGIN(TaskPanes)
    Z_ITEM(IKTaskPanes)
    Z_ITEM(IKCoreObjects)
    Z_ITEM(IKCoreObject)
    Z_MAP_END
public:
    IKTaskPane *FindPane(int type) override
    {
        for (uint32_t i = 0; i < GetCount(); ++i) {
            if (itemAt(i)->GetType() == type)
                return itemAt(i);
        }
        return nullptr;
    }
    IKTaskPane *GetPane(int type) override
    {
        if (IKTaskPane *known = FindPane(type))
            return known;
        // adoptPtr() takes over the reference from create() instead of adding one.
        const auto pane = zbase::adoptPtr(zbase::KComObject<TaskPane>::create(type));
        pane->_Create(GetApplication(), this);
        addItem(pane.get());
        return pane.get();
    }
    IKTaskPane *GetActivePane() override { return activeItemAs(); }
};

}

HRESULT _zav_CreateTaskPanes(IKApplication *application, IKCoreObject *parent, IKMainWindow *, IKTaskPanes **out)
{
    if (!out)
        return E_POINTER;
    auto *panes = zbase::KComObject<TaskPanes>::create();
    // Without a parent _Create() is skipped and the caller gets an unattached collection.
    if (parent)
        panes->_Create(application, parent);
    *out = panes;
    return S_OK;
}

HRESULT _zav_CreateUilMainWindow(IKMainWindow *, IUnknown **out)
{
    // Adds nothing to KUnknown; it only gives the caller an object to hold.
    struct Idle : zbase::KUnknown<IUnknown> { };
    if (!out)
        return E_POINTER;
    *out = new Idle;
    return S_OK;
}
