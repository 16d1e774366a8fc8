/*
 * Collects the attributes of an element as variants and passes elements on to a handler. The
 * writer keeps the first failure as its result, and after it start, attributes and value send
 * nothing more. A stack of open tags tells end which one to close, and nested attributes are held
 * until the outer ones are told.
 */
#include "vyn/io/content/attributes.h"

#include "vyn/io/content/content_tags.h"

KAttributes::~KAttributes()
{
    for (Item &item : m_items)
        VariantClear(&item.value);
}

HRESULT KAttributes::GetAt(LONG index, uint32_t *id, const VARIANT **value)
{
    if (index < 0 || size_t(index) >= m_items.size())
        return IoNoAttribute;
    *id = m_items[size_t(index)].id;
    *value = &m_items[size_t(index)].value;
    return S_OK;
}

// Of several equal ids the first is found.
LONG KAttributes::Find(uint32_t id, const VARIANT **value)
{
    for (size_t i = 0; i < m_items.size(); ++i) {
        if (m_items[i].id != id)
            continue;
        if (value)
            *value = &m_items[i].value;
        return LONG(i);
    }
    return -1;
}

// The reference holds only until the next add, which may move the items.
VARIANT &KAttributes::add(uint32_t id)
{
    m_items.push_back({ id, VARIANT() });
    return m_items.back().value;
}

KAttributes &KAttributes::addInt(uint32_t id, int32_t value)
{
    VARIANT &own = add(id);
    own.vt = VT_I4;
    own.lVal = value;
    return *this;
}

KAttributes &KAttributes::addString(uint32_t id, const QString &value)
{
    VARIANT &own = add(id);
    own.vt = VT_BSTR;
    own.bstrVal = bstrFrom(value);
    return *this;
}

KAttributes &KAttributes::addPointer(uint32_t id, KAttributes *value)
{
    VARIANT &own = add(id);
    own.vt = VT_BYREF;
    own.byref = value;
    return *this;
}

KAttributes &KAttributes::addBytes(uint32_t id, const QByteArray &value)
{
    constexpr VARTYPE RawBytes = VT_BYREF | 1;
    // Keeps the bytes alive for the pointer below; growing m_bytes moves the arrays but not the
    // data they share.
    m_bytes.push_back(value);
    VARIANT &own = add(id);
    own.vt = RawBytes;
    own.byref = const_cast<char *>(m_bytes.back().constData());
    return addInt(content::ByteCount, value.size());
}

KAttributes &KAttributes::addVariant(uint32_t id, const VARIANT &value)
{
    VARIANT &own = add(id);
    if (value.vt & VT_BYREF)
        own = value;
    else
        VariantCopy(&own, &value);
    return *this;
}

bool KAttributes::replaceIntAttribute(uint32_t id, int32_t value)
{
    const LONG index = Find(id, nullptr);
    if (index < 0)
        return false;
    VARIANT &own = m_items[size_t(index)].value;
    // Frees a string that stood there before the number takes its place.
    VariantClear(&own);
    own.vt = VT_I4;
    own.lVal = value;
    return true;
}

void KContentWriter::note(HRESULT result)
{
    if (isOk() && FAILED(result))
        m_result = result;
}

void KContentWriter::start(uint32_t tag)
{
    if (!isOk())
        return;
    note(m_handler->StartElement(tag));
    if (isOk())
        m_open.push_back(tag);
}

void KContentWriter::end()
{
    // After a stop by the user elements are still closed, after another failure they aren't.
    if ((!isOk() && m_result != IoStoppedByUser) || m_open.empty())
        return;
    const uint32_t tag = m_open.back();
    m_open.pop_back();
    note(m_handler->EndElement(tag));
}

void KContentWriter::endAll()
{
    // end takes a tag off each time and note keeps the first failure, so the loop runs until the
    // stack is empty.
    while (m_result == IoStoppedByUser && !m_open.empty())
        end();
}

void KContentWriter::attributes(KAttributes &attributes)
{
    if (isOk())
        note(m_handler->AddAttributes(&attributes));
    // Happens even if nothing was told, so inner attributes must be made after the attributes of
    // the element before.
    m_inner.clear();
}

KAttributes *KContentWriter::appendNewAttributes()
{
    m_inner.push_back(std::make_unique<KAttributes>());
    return m_inner.back().get();
}

void KContentWriter::value(const KVariant &value)
{
    if (isOk())
        note(m_handler->AddValue(&value));
}

void KContentWriter::element(uint32_t tag, KAttributes &attributes)
{
    start(tag);
    this->attributes(attributes);
    end();
}

void KContentWriter::expect(uint64_t steps)
{
    if (m_work)
        m_work->AddProgressTotal(steps);
}

bool KContentWriter::step()
{
    if (m_work && m_work->IsCancelled())
        note(IoStoppedByUser);
    else if (m_work)
        m_work->StepProgress(0);
    return isOk();
}
