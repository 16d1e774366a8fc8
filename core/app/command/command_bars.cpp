/*
 * Presents the menus of a main window to the core as a collection of command bars.
 * createCommandBars makes the collection; its Item makes a bar when a name is first asked for and
 * finds it again afterwards, and a bar passes ShowPopup on to the window under that name. Both
 * hold the window weakly, so Item and ShowPopup return E_FAIL once it is gone.
 */
#include "core/app/command/command_bars.h"

#include "core/app/command/commands.h"
#include "core/app/window/main_window.h"
#include "core/base/list_place.h"
#include "core/base/variant.h"

#include <QPointer>

namespace {

class CommandBar : public KCoreObject<IKCommandBar> {
    Z_MAP_BEGIN(CommandBar)
    Z_ITEM(IKCommandBar)
    Z_ITEM(IKCoreObject)
    Z_MAP_END
public:
    CommandBar(KMainWindow *window, const QString &name)
        : m_window(window)
        , m_name(name)
    {
    }
    HRESULT GetName(BSTR *name) override
    {
        if (!name)
            return E_POINTER;
        *name = bstrFrom(m_name);
        return S_OK;
    }
    HRESULT ShowPopup(const VARIANT &x, const VARIANT &y) override
    {
        if (!m_window)
            return E_FAIL;
        // Fractions are rounded to the nearest whole number, so 10.6 becomes 11.
        m_window->popupCommandBar(m_name, QPoint(qRound(VariantArg(x).toDouble()), qRound(VariantArg(y).toDouble())));
        return S_OK;
    }
    HRESULT SetSwitch(int number, int value) override
    {
        // Numbers 0 and 1 are valid. GetSwitch answers 0 for others, the same as for a switch that
        // was never set.
        if (number < 0 || number > 1)
            return E_INVALIDARG;
        m_switches[number] = value;
        return S_OK;
    }
    int GetSwitch(int number) override { return number < 0 || number > 1 ? 0 : m_switches[number]; }

private:
    QPointer<KMainWindow> m_window;
    QString m_name;
    int m_switches[2] = {};
};

class CommandBars : public KCoreObjectVector<IKCommandBars, IKCommandBar> {
    Z_MAP_BEGIN(CommandBars)
    Z_ITEM(IKCommandBars)
    Z_ITEM(IKCoreObjects)
    Z_ITEM(IKCoreObject)
    Z_MAP_END
public:
    explicit CommandBars(KMainWindow *window)
        : m_window(window)
    {
    }
    HRESULT Item(const VARIANT &index, IKCommandBar **out) override
    {
        if (!out)
            return E_POINTER;
        *out = nullptr;
        if (!IsReady())
            return E_FAIL;
        const VariantArg wanted(index);
        // A number reaches bars that were already made by name; it makes none, so a menu nobody
        // has named yet can't be found by place.
        if (!wanted.isText()) {
            *out = itemAt(uint32_t(listPlace(wanted.toLong())));
            if (*out)
                (*out)->AddRef();
            return *out ? S_OK : E_INVALIDARG;
        }
        // Made when somebody first asks for the name.
        const QString name = bstrToQString(wanted.toBstr());
        for (uint32_t i = 0; i < GetCount(); ++i) {
            BSTR own = nullptr;
            itemAt(i)->GetName(&own);
            const bool found = bstrToQString(own) == name;
            // GetName hands over a new string on every turn; freeing it before the test covers
            // both ways out.
            SysFreeString(own);
            if (found) {
                *out = itemAt(i);
                (*out)->AddRef();
                return S_OK;
            }
        }
        // Unknown names stop here and leave no bar behind in the collection.
        if (!m_window->commands()->menu(name))
            return E_INVALIDARG;
        auto *bar = zbase::KComObject<CommandBar>::create(m_window, name);
        bar->_Create(GetApplication(), this);
        addItem(bar);
        *out = bar;
        return S_OK;
    }
    // Item relies on this test for both pointers when it calls m_window->commands()->menu().
    BOOL IsReady() override { return m_window && m_window->commands(); }

private:
    QPointer<KMainWindow> m_window;
};

}

HRESULT createCommandBars(KMainWindow *window, IKCoreObject *parent, IKCommandBars **out)
{
    if (!out)
        return E_POINTER;
    auto *bars = zbase::KComObject<CommandBars>::create(window);
    if (parent)
        bars->_Create(parent->GetApplication(), parent);
    *out = bars;
    return S_OK;
}
