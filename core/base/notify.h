#pragma once
// News about core objects: a record on the sender's stack that filters and sinks see in turn.
// Records with fields of their own: notify_records.h; sinks that sort by code: notify_sink.h.
#include "core/base/notify_codes.h"
#include "core/base/unknown.h"

struct IKCoreObject;

/// Receivers read the code and may write answers into the fields of derived records.
/// Sender and whatever the fields point at belong to the sender and live only as long as the call.
struct zavNotify {
    explicit zavNotify(int code, IKCoreObject *sender = nullptr, ZVALUE arg = 0)
        : code(code)
        , sender(sender)
        , arg(arg)
    {
    }
    virtual ~zavNotify() = default;

    int code;
    IKCoreObject *sender;
    ZVALUE arg;
};

template <class A1>
struct zavNotfiyArg1 : zavNotify {
    zavNotfiyArg1(int code, IKCoreObject *sender, A1 a1 = {}) : zavNotify(code, sender), a1(a1) { }
    A1 a1;
};
template <class A1, class A2>
struct zavNotfiyArg2 : zavNotfiyArg1<A1> {
    zavNotfiyArg2(int code, IKCoreObject *sender, A1 a1 = {}, A2 a2 = {})
        : zavNotfiyArg1<A1>(code, sender, a1), a2(a2) { }
    A2 a2;
};
template <class A1, class A2, class A3>
struct zavNotfiyArg3 : zavNotfiyArg2<A1, A2> {
    zavNotfiyArg3(int code, IKCoreObject *sender, A1 a1 = {}, A2 a2 = {}, A3 a3 = {})
        : zavNotfiyArg2<A1, A2>(code, sender, a1, a2), a3(a3) { }
    A3 a3;
};
template <class A1, class A2, class A3, class A4>
struct zavNotfiyArg4 : zavNotfiyArg3<A1, A2, A3> {
    zavNotfiyArg4(int code, IKCoreObject *sender, A1 a1 = {}, A2 a2 = {}, A3 a3 = {}, A4 a4 = {})
        : zavNotfiyArg3<A1, A2, A3>(code, sender, a1, a2, a3), a4(a4) { }
    A4 a4;
};
template <class A1, class A2, class A3, class A4, class A5>
struct zavNotfiyArg5 : zavNotfiyArg4<A1, A2, A3, A4> {
    zavNotfiyArg5(int code, IKCoreObject *sender, A1 a1 = {}, A2 a2 = {}, A3 a3 = {}, A4 a4 = {}, A5 a5 = {})
        : zavNotfiyArg4<A1, A2, A3, A4>(code, sender, a1, a2, a3, a4), a5(a5) { }
    A5 a5;
};

/// Hears everything that an object fires; registered under a key, heard in the order of the keys.
struct IKCoreNotify : IUnknown {
    /// 0 keeps the record from the sinks with higher keys, and the sender learns that it was stopped.
    virtual int OnCoreNotify(zavNotify *notify) = 0;
    /// The object's memory goes while the sink still stands on it; only its address is of use.
    virtual void objectGone(IKCoreObject *) { }
};
Z_NAMED_IID(IKCoreNotify)

/// Sees each record before any sink. Not counted: unregister it before it dies.
struct IKCoreNotifyFilter {
    virtual ~IKCoreNotifyFilter() = default;
    /// 0 stops the record.
    virtual int OnFilterNotify(zavNotify *notify) = 0;
};
