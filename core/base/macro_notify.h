#pragma once
// Announces automation calls to the macro recorder: only the outermost call of a nested chain is written down.
#include "core/base/notify.h"

#include <tuple>
#include <typeinfo>

struct IKApplication;
class zavMacroNotify;

struct IKMacroRecorder : IUnknown {
    virtual BOOL IsRecording() = 0;
    virtual HRESULT EnableRecording(BOOL enable) = 0; ///< accepts new calls
    virtual BOOL IsRecordingEnabled() = 0;
    /// An outermost call has ended. Its object tells its own listeners, too, but most objects have none.
    virtual void called(const zavMacroNotify &) { }
    virtual void fetched(const struct zavMacroGetItemNotify &) { }
};
Z_NAMED_IID(IKMacroRecorder)

/// Tells how to find an application's recorder. While none is set, recording costs one test of a pointer.
using MacroRecorderFinder = IKMacroRecorder *(*)(IKApplication *);
/// Returns the one before.
MacroRecorderFinder setMacroRecorderFinder(MacroRecorderFinder finder);

/// Keeps the recorder from accepting calls as long as it lives.
class zavMacroController {
public:
    explicit zavMacroController(IKCoreObject *object) : m_object(object) { }
    zavMacroController(const zavMacroController &) = delete;

protected:
    void begin();
    void end();

    IKCoreObject *m_object;
    bool m_open = false;
};

/// For code whose automation calls must not be recorded at all.
class zavMacroBlockObj : public zavMacroController {
public:
    explicit zavMacroBlockObj(IKCoreObject *object) : zavMacroController(object) { begin(); }
    ~zavMacroBlockObj() { end(); }
};

/// One automation call on the caller's stack. Arguments are read through their addresses while the call runs.
class zavMacroNotify : public zavNotify, private zavMacroController {
public:
    struct Argument {
        const std::type_info *type;
        const void *value;
    };

    ~zavMacroNotify() override { close(); }
    virtual int argumentCount() const { return 0; }
    virtual Argument argument(int) const { return { &typeid(void), nullptr }; }

    const char *methodName;

protected:
    zavMacroNotify(IKCoreObject *object, const char *method);
    void open();
    /// To be called before the arguments go; a second call does nothing.
    void close();
};

template <class... Types>
class zavMacroCall : public zavMacroNotify {
public:
    zavMacroCall(IKCoreObject *object, const char *method, const Types *...values)
        : zavMacroNotify(object, method)
        , m_arguments { Argument { &typeid(Types), values }..., Argument { &typeid(void), nullptr } }
    {
        open();
    }
    ~zavMacroCall() override { close(); }
    int argumentCount() const override { return sizeof...(Types); }
    Argument argument(int index) const override { return m_arguments[index]; }

private:
    Argument m_arguments[sizeof...(Types) + 1];
};

// The names by number of arguments; the last parameter repeats that number.
template <int N = 0>
using zavMacroNotify0 = zavMacroCall<>;
template <class A, int N = 1>
using zavMacroNotify1 = zavMacroCall<A>;
template <class A, class B, int N = 2>
using zavMacroNotify2 = zavMacroCall<A, B>;
template <class A, class B, class C, int N = 3>
using zavMacroNotify3 = zavMacroCall<A, B, C>;
template <class A, class B, class C, class D, int N = 4>
using zavMacroNotify4 = zavMacroCall<A, B, C, D>;
template <class A, class B, class C, class D, class E, int N = 5>
using zavMacroNotify5 = zavMacroCall<A, B, C, D, E>;
template <class A, class B, class C, class D, class E, class F, class G, int N = 7>
using zavMacroNotify7 = zavMacroCall<A, B, C, D, E, F, G>;
template <class A, class B, class C, class D, class E, class F, class G, class H, int N = 8>
using zavMacroNotify8 = zavMacroCall<A, B, C, D, E, F, G, H>;
template <class A, class B, class C, class D, class E, class F, class G, class H, class I, class J, class K, int N = 11>
using zavMacroNotify11 = zavMacroCall<A, B, C, D, E, F, G, H, I, J, K>;

/// A sub-object or item was fetched through a property.
struct zavMacroGetItemNotify : zavNotify {
    zavMacroGetItemNotify(IKCoreObject *item, IKCoreObject *owner, const WCHAR *property)
        : zavNotify(NotifyItemFetched, item), owner(owner), property(property) { }
    IKCoreObject *owner;
    const WCHAR *property;
};
/// For getters of objects: a recorder learns through which property one came. Costs nothing while nobody records.
void tellItemFetched(IKCoreObject *item, IKCoreObject *owner, const WCHAR *property);
