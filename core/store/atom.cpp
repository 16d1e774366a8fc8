/*
 * Manages the memory, references and properties of atoms. Each atom lies directly behind a header
 * that holds its count, its layer and its birth serial. Changes to properties and raw parts go
 * through _zav_WriteLockAtom first, so that the layer's tool can record the old state while a
 * recording is open. Dropping the last reference only marks the atom as dying and returns 0;
 * freeing the memory is a separate call.
 */
#include "core/store/atom.h"

#include "core/store/data_layer_impl.h"
#include "core/store/transaction_tool.h"

#include <QtGlobal>
#include <algorithm>

namespace {
/// References taken and given back while an atom dies must never reach zero again.
constexpr uint32_t DyingCount = 0x7FFFFFFF;
}

KIncRecordState *_zav_Get_KIncRecordStateInstance()
{
    static KIncRecordState state;
    return &state;
}

HRESULT _zav_AllocAtom(size_t size, IKDataLayer *layer, void **out)
{
    *out = nullptr;
    markIncRecord();
    // One block for both; the caller gets the address behind the header and has to build the atom
    // there.
    void *memory = ::operator new(sizeof(KAtomHeader) + size, std::nothrow);
    if (!memory)
        return E_OUTOFMEMORY;
    auto *header = new (memory) KAtomHeader;
    header->size = static_cast<uint32_t>(size);
    header->flags = KAtomHeader::Alive;
    // An atom may have no layer; then it is neither counted nor recorded.
    if ((header->layer = static_cast<KDataLayer *>(layer))) {
        header->layer->atomBorn();
        // The serial at birth, which the write lock later compares with the open level.
        header->born = header->layer->m_lastSerial;
    }
    *out = header + 1;
    return S_OK;
}

HRESULT _zav_FreeAtom(void *atom)
{
    KAtomHeader *header = atomHeader(atom);
    // Read before the header is gone, since the layer is told last. The atom's own destructor
    // isn't run here.
    KDataLayer *layer = header->layer;
    header->~KAtomHeader();
    ::operator delete(header);
    if (layer)
        layer->atomDied();
    return S_OK;
}

uint32_t _zav_IncrementAtomRef(zav::KDTDAtom *atom)
{
    return atomHeader(atom)->refs.fetch_add(1, std::memory_order_relaxed) + 1;
}

uint32_t _zav_DecrementAtomRef(zav::KDTDAtom *atom)
{
    KAtomHeader *header = atomHeader(atom);
    // Whoever drops the last reference must see what other threads wrote before they dropped
    // theirs, hence the stricter order than for counting up.
    const uint32_t left = header->refs.fetch_sub(1, std::memory_order_acq_rel) - 1;
    if (!left) {
        markIncRecord();
        header->flags &= ~KAtomHeader::Alive;
        header->refs = DyingCount;
    }
    return left;
}

HRESULT _zav_WriteLockAtom(zav::KDTDAtom *atom)
{
    const KAtomHeader *header = atomHeader(atom);
    const KDataLayer *layer = header->layer;
    if (!layer || !layer->m_recordingLevel) {
        // Nothing to record, but with checks switched on the tool hears of a change made outside a
        // recording.
        if (KTransactionTool::s_checks && layer && layer->m_tool)
            layer->m_tool->checkRecorded(typeid(*atom));
        return S_OK;
    }
    // An atom born since the level was opened is out of reach once the level is taken back.
    if (header->imaged == layer->m_recordingLevel || header->born >= layer->m_recordingLevel)
        return S_OK;
    // Has to come before the change, while the atom still holds its old values. With level 5 open,
    // an atom born at 7 has already returned, while one born at 3 and not yet imaged at 5 gets
    // here.
    layer->m_tool->recordAtom(atom);
    return S_OK;
}

// With 0 it no longer counts as born within the open level, so its changes are recorded.
void recordFromBirth(zav::KDTDAtom *atom) { atomHeader(atom)->born = 0; }

IKDataLayer *_zav_GetDataLayer(const zav::KDTDAtom *atom)
{
    return atom ? atomHeader(atom)->layer : nullptr;
}

namespace zav {

void detail::checkAtomAddress(const void *storage, const KDTDAtom *atom)
{
    // Another base in front would shift the atom away from its header. qFatal ends the program.
    if (storage != static_cast<const void *>(atom))
        qFatal("zav::KDTDAtom must be the first base of an atom class");
}

static ZVALUE *copyProperties(const ZVALUE *source)
{
    if (!source)
        return nullptr;
    // Slot 0 holds the address of the schema, and the value of property i lies in slot i + 1.
    const auto &schema = *reinterpret_cast<const KPropertySchema *>(source[0]);
    auto *copy = new ZVALUE[schema.count + 1];
    std::copy_n(source, schema.count + 1, copy);
    // The values were copied as plain numbers, so the copy needs a reference of its own to each.
    for (uint32_t i = 0; i < schema.count; ++i)
        addPropertyRef(schema.entries[i].id, copy[i + 1]);
    return copy;
}

KDTDAtom::KDTDAtom(const KDTDAtom &other)
    : m_properties(copyProperties(other.m_properties))
    , m_rawParts(other.m_rawParts)
{
}

KDTDAtom::KDTDAtom(KDTDAtom &&other) noexcept
    : m_properties(std::exchange(other.m_properties, nullptr))
    , m_rawParts(std::move(other.m_rawParts))
{
}

KDTDAtom &KDTDAtom::operator=(const KDTDAtom &other)
{
    if (this != &other) {
        // Copied before the old values go, as other may live only through one of them.
        ZVALUE *copy = copyProperties(other.m_properties);
        destroyAtomProperties();
        m_properties = copy;
        m_rawParts = other.m_rawParts;
    }
    return *this;
}

KDTDAtom &KDTDAtom::operator=(KDTDAtom &&other) noexcept
{
    // The former values go to other and are released with it.
    std::swap(m_properties, other.m_properties);
    std::swap(m_rawParts, other.m_rawParts);
    return *this;
}

void KDTDAtom::initFromSchema(const KPropertySchema &schema)
{
    // A former array isn't released here, so the atom must not have one yet. The schema is kept by
    // address and has to outlive the atom.
    m_properties = new ZVALUE[schema.count + 1];
    m_properties[0] = reinterpret_cast<ZVALUE>(&schema);
    for (uint32_t i = 0; i < schema.count; ++i) {
        m_properties[i + 1] = schema.entries[i].preset;
        addPropertyRef(schema.entries[i].id, schema.entries[i].preset);
    }
}

void KDTDAtom::destroyAtomProperties()
{
    if (!m_properties)
        return;
    const KPropertySchema &schema = *this->schema();
    // The array stays in place meanwhile: a dying child may still ask its parent.
    for (uint32_t i = 0; i < schema.count; ++i)
        releasePropertyValue(&m_properties[i + 1], schema.entries[i].id);
    for (uint32_t i = 0; i < schema.count; ++i) {
        // Blocks go in a second round, so that they are still there while the other values are
        // released.
        if (propertyClass(schema.entries[i].id) == PropertyClass::Block)
            KSharedBlock::unref(m_properties[i + 1]);
    }
    // Null afterwards, so a second call returns at once.
    delete[] std::exchange(m_properties, nullptr);
}

HRESULT KDTDAtom::storeProperty(int index, ZVALUE value)
{
    if (index < 0 || index >= propertyCount())
        return E_INVALIDARG;
    const uint32_t id = schema()->entries[index].id;
    // An equal object isn't the same one: who stores it may go on changing it.
    const ZVALUE now = m_properties[index + 1];
    // The same value, or a block with equal content, is no change and leaves no record.
    if (value == now || (value && now && propertyClass(id) == PropertyClass::Block && KSharedBlock::isEqual(value, now)))
        return S_OK;
    // The order counts: the new value gets its reference, the old state is recorded while it is
    // still in place, and only after the exchange is the old value let go.
    addPropertyRef(id, value);
    _zav_WriteLockAtom(this);
    ZVALUE old = std::exchange(m_properties[index + 1], value);
    if (propertyClass(id) == PropertyClass::Block)
        KSharedBlock::unref(old);
    else
        releasePropertyValue(&old, id);
    return S_OK;
}

HRESULT KDTDAtom::setTextProperty(int index, const WCHAR *text)
{
    const ZVALUE block = KSharedBlock::fromString(text);
    const HRESULT hr = storeProperty(index, block);
    // storeProperty takes its own reference if it keeps the block, so this one is given back
    // whether it succeeded or not.
    KSharedBlock::unref(block);
    return hr;
}

HRESULT KDTDAtom::setRawParts(RawParts parts)
{
    // No comparison here, so setting equal parts asks for a record as well.
    _zav_WriteLockAtom(this);
    m_rawParts = std::move(parts);
    return S_OK;
}

}
