/*
 * Lets tests run code that asks the application for the current view, without a real core. A test
 * creates TestCore, which registers itself with KxApplication, and sets its view to whatever
 * should be looked at. Other queries for objects answer null or E_NOINTERFACE.
 */
#pragma once
// A core application that knows one thing: what people look at.
#include "core/app/application/application.h"
#include "core/base/com_object.h"
#include "core/base/core_object.h"
#include "core/layer/application.h"

// Its owner decides how long it lives, not those who hold a reference: AddRef and Release return
// fixed numbers, and nothing is counted or deleted.
class TestCoreApplication : public KCoreObject<IKApplication> {
public:
    IKView *view = nullptr;

    HRESULT QueryInterface(const GUID &id, void **out) override
    {
        *out = id == iidOf<IUnknown>() || id == iidOf<IKApplication>() || id == iidOf<IKCoreObject>() ? static_cast<IKApplication *>(this) : nullptr;
        return *out ? S_OK : E_NOINTERFACE;
    }
    uint32_t AddRef() override { return 2; }
    uint32_t Release() override { return 1; }

    HRESULT queryService(const GUID &, void **) override { return E_NOINTERFACE; }
    IKCoreObjects *mainWindows() override { return nullptr; }
    IKMainWindow *activeMainWindow() override { return nullptr; }
    IKWindow *activeWindow() override { return nullptr; }
    IKDocument *activeDocument() override { return nullptr; }
    IKView *activeView() override { return view; }
    IKCoreObject *activeSelection() override { return nullptr; }
    IKCoreObjects *windows() override { return nullptr; }
    HRESULT automationApplication(IUnknown **) override { return E_NOINTERFACE; }
    IUnknown *uilGlobal() override { return nullptr; }
    void setShellApplication(IUnknown *) override { }
    IUnknown *shellApplication() override { return nullptr; }
    IUnknown *busyTipService() override { return nullptr; }
    IUnknown *toolTipService() override { return nullptr; }
    HRESULT TryToQuit() override { return S_OK; }
    HRESULT LockApp(BOOL) override { return S_OK; }
    GlobalFilterMgr *getGlobalFilterMgr() override { return nullptr; }
    void *getImageCacheMgr() override { return nullptr; }
    void *getSphereCacheMgr() override { return nullptr; }
    int stateValue() override { return 0; }
    // Stays true whatever the setter below is given.
    bool isSelectContains() override { return true; }
    void setSelectContains(bool) override { }
};

/// Is the program's core as long as it lives.
class TestCore : public TestCoreApplication {
public:
    TestCore() { KxApplication::instance()->setCoreApplication(this); }
    ~TestCore() { KxApplication::instance()->setCoreApplication(nullptr); }
};
