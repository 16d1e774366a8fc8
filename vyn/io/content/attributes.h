#pragma once
#include "core/base/variant.h"
#include "core/markup/content_events.h"

#include <memory>
#include <vector>

/// The attributes of one element, in the order of adding; an id may come several times. They belong to whoever tells the
/// element: references count nothing, and receivers copy what they keep.
class KAttributes final : public IKAttributes {
public:
    KAttributes() = default;
    KAttributes(const KAttributes &) = delete;
    KAttributes &operator=(const KAttributes &) = delete;
    ~KAttributes();

    HRESULT QueryInterface(const GUID &, void **) override { return E_NOTIMPL; }
    uint32_t AddRef() override { return 2; }
    uint32_t Release() override { return 1; }
    LONG GetCount() override { return LONG(m_items.size()); }
    HRESULT GetAt(LONG index, uint32_t *id, const VARIANT **value) override;
    LONG Find(uint32_t id, const VARIANT **value) override;

    bool isEmpty() const { return m_items.empty(); }
    KAttributes &addInt(uint32_t id, int32_t value);
    KAttributes &addBool(uint32_t id, bool value) { return addInt(id, value); }
    KAttributes &addString(uint32_t id, const QString &value);
    /// Attributes inside an attribute, which live until the outermost ones were told.
    KAttributes &addPointer(uint32_t id, KAttributes *value);
    /// How many there are stands behind them. Receivers copy them.
    KAttributes &addBytes(uint32_t id, const QByteArray &value);
    /// References are copied as they are, all else with what it holds.
    KAttributes &addVariant(uint32_t id, const VARIANT &value);
    /// Takes the place of a number that is there; false without one.
    bool replaceIntAttribute(uint32_t id, int32_t value);

private:
    struct Item {
        uint32_t id;
        VARIANT value;
    };
    VARIANT &add(uint32_t id);

    std::vector<Item> m_items;
    std::vector<QByteArray> m_bytes;
};

/// Tells elements to a handler and stops at its first refusal, which is the result. What is open then stays open, unless
/// somebody stopped the work: then the elements are closed.
class KContentWriter {
public:
    explicit KContentWriter(IKContentHandler *handler, IBreakIO *work = nullptr)
        : m_handler(handler)
        , m_work(work)
    {
    }

    HRESULT result() const { return m_result; }
    bool isOk() const { return SUCCEEDED(m_result); }
    void start(uint32_t tag);
    void end();
    /// Of work that was stopped.
    void endAll();
    /// For the element that was opened last. Ends the life of all attributes inside them.
    void attributes(KAttributes &attributes);
    /// New ones that go inside others.
    KAttributes *appendNewAttributes();
    void value(const KVariant &value);
    /// An element with nothing but attributes.
    void element(uint32_t tag, KAttributes &attributes);
    /// One more thing of those that were announced is told. False when the user wants to stop.
    bool step();
    void expect(uint64_t steps);
    IKContentHandler *handler() const { return m_handler; }

private:
    void note(HRESULT result);

    IKContentHandler *m_handler;
    IBreakIO *m_work;
    HRESULT m_result = S_OK;
    std::vector<uint32_t> m_open;
    std::vector<std::unique_ptr<KAttributes>> m_inner;
};
