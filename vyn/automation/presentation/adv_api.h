/*
 * Declares the objects that add-ons reach through the root: the root itself, the maker of media
 * and the rights of one presentation. Each must be given its owner by init after creation, since
 * the members start as null and the methods rely on them. The rights object serves two sides:
 * scripts use it as AdvRight, while the program asks its questions through IKAdvRightEventFire.
 */
#pragma once
#include "core/api/adv_api.h"
#include "core/base/core_object.h"
#include "core/layer/document_rights.h"

class KVApplication;
class KVPresentation;

/// What add-ons find beside the ordinary objects. One for the application.
class KVAdvApiRoot : public KCoreObject<oldapi::AdvApiRoot> {
    Z_MAP_BEGIN(KVAdvApiRoot)
    Z_ITEM(oldapi::AdvApiRoot)
    Z_ITEM(IKCoreObject)
    Z_MAP_END
public:
    void init(KVApplication *application);
    // Gives back the reference that GetObject stored at the first request for the application
    // object.
    void _OnDestroy() override { m_application.reset(); }

    MEMBERS_OF_AdvApiRoot

private:
    HRESULT rightsOf(IUnknown *presentation, IUnknown **result);

    // A plain pointer that holds no reference, so the application must outlive the root.
    KVApplication *m_owner = nullptr;
    // Empty until somebody asks GetObject for kind 1.
    zbase::tv_stdptr<oldapi::AdvApplication> m_application;
};

class KVAdvApplication : public KCoreObject<oldapi::AdvApplication> {
    Z_MAP_BEGIN(KVAdvApplication)
    Z_ITEM(oldapi::AdvApplication)
    Z_ITEM(IKCoreObject)
    Z_MAP_END
public:
    void init(KVApplication *application);

    MEMBERS_OF_AdvApplication

private:
    HRESULT create(uint32_t kind, const VARIANT &source, IUnknown **result);

    KVApplication *m_owner = nullptr;
};

/// Asks whoever listens to it (zavAdvApiEventNotify) what people may do with a presentation, which owns it.
class KVAdvRightAPI : public KCoreObject<oldapi::AdvRight>, public IKAdvRightEventFire {
    Z_MAP_BEGIN(KVAdvRightAPI)
    Z_ITEM(oldapi::AdvRight)
    Z_ITEM(IKCoreObject)
    Z_ITEM(IKAdvRightEventFire)
    Z_MAP_END
public:
    void init(KVPresentation *presentation);
    // The object may be held by an add-on longer than the presentation lives. With the pointer
    // cleared, UpdateRights and SwitchRight can tell and stop.
    void _OnDestroy() override { m_presentation = nullptr; }

    MEMBERS_OF_AdvRight

    HRESULT FireC0E(int *allowed) override { return ask(0xC0E, allowed); }
    HRESULT FireC0F(int *allowed) override { return ask(0xC0F, allowed); }
    HRESULT FireC10(int *allowed) override { return ask(0xC10, allowed); }
    HRESULT FireC11(int *allowed) override { return ask(0xC11, allowed); }
    HRESULT FireC12(int *allowed) override { return ask(0xC12, allowed); }
    HRESULT FireC13(int *allowed) override;
    HRESULT FireC14(int first, int second, int *answer) override;
    // Takes the same way as FireC14 under its own code, and drops the answer.
    HRESULT FireC15(int first, int second) override { return FireC14(0xC15, first, second, nullptr); }
    HRESULT FireC16(int *allowed) override { return ask(0xC16, allowed); }
    HRESULT FireC17(int argument) override;

private:
    HRESULT ask(int code, int *allowed);
    HRESULT FireC14(int code, int first, int second, int *answer);

    // Holds no reference: the presentation owns this object, and counting back would keep both
    // alive in a circle.
    KVPresentation *m_presentation = nullptr;
};
