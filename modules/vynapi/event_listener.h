#pragma once
#include "core/base/com_object.h"
#include "core/base/core_object.h"
#include "core/base/notify_sink.h"
#include "core/base/ptr.h"
#include "vyn/api/interfaces/application_info.h"

#include <functional>

namespace script {

/// Hears of the application's events while it lives.
class EventListener {
public:
    /// True stops an operation that is about to begin.
    using Handler = std::function<bool(IUnknown *sender, int event, int value, const QString &file)>;
    EventListener(IUnknown *application, Handler handler);
    ~EventListener();
    EventListener(const EventListener &) = delete;

private:
    struct Sink : IEventNotify {
        Z_MAP_BEGIN(Sink)
        Z_ITEM(IEventNotify)
        Z_MAP_END
    public:
        HRESULT Notify(IUnknown *sender, int32_t event, int32_t value, const WCHAR *name, int32_t *answer) override;
        Handler handler;
    };

    zbase::tv_stdptr<INotifyRegister> m_register;
    zbase::tv_stdptr<Sink> m_sink;
};

/// Hears what comes into a collection, leaves it, gets active or selected.
class CollectionListener final : public KCoreNotifyBase {
public:
    using Handler = std::function<void(int event, IUnknown *item)>;
    CollectionListener(IKCoreObject *collection, Handler handler)
        : KCoreNotifyBase(collection, nullptr)
        , m_collection(collection)
        , m_handler(std::move(handler))
    {
    }

private:
    bool dispatch(zavNotify *notify) override;

    const zbase::tv_stdptr<IKCoreObject> m_collection;
    const Handler m_handler;
};

}
