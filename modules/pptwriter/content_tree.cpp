/*
 * Builds a tree of plain nodes from a stream of element events and answers lookups on it
 * afterwards. A source opens and closes elements on ContentTree, which keeps the path of open
 * nodes and lets the innermost one copy the attributes and values it is sent. Attributes stand in
 * a flat vector in the order told, where one id may occur several times; single lookups scan it
 * and take the first match. What is missing yields an empty node or a default, so lookups can be
 * chained without checks.
 */
#include "modules/pptwriter/content_tree.h"

#include "core/base/memory.h"
#include "core/base/strings.h"
#include "core/drawing/blip.h"
#include "core/drawing/data_mgr.h"
#include "vyn/io/content/shared_tags.h"

#include <algorithm>

namespace ppt {

// Marks a value that points to bytes but carries no size; read() takes that from the attribute
// behind it.
constexpr VARTYPE RawBytes = VT_BYREF | 1;

const ContentNode &ContentNode::child(uint32_t tag) const
{
    // One constant empty node serves every miss, so a reference to it stays valid. A reference to
    // a real child holds only until children grows.
    static const ContentNode none;
    const auto known = std::find_if(children.begin(), children.end(), [tag](const ContentNode &node) { return node.tag == tag; });
    return known == children.end() ? none : *known;
}

const ContentNode::Attribute *ContentNode::find(uint32_t id) const
{
    // The pointer leads into the vector, so adding an attribute may make it dangle.
    const auto known = std::find_if(m_attributes.begin(), m_attributes.end(), [id](const Attribute &a) { return a.id == id; });
    return known == m_attributes.end() ? nullptr : &*known;
}

/// Modules from elsewhere tell numbers of any type.
static int numberIn(const VARIANT &value, int missing)
{
    KVariant number;
    if (value.vt == VT_I4)
        return value.lVal;
    // Tested before the conversion, because VariantChangeType would turn the text "12" into 12 and
    // an empty value into 0, where callers expect missing. A VT_BOOL of true becomes -1, so flags
    // are to be compared with 0, not with 1.
    const bool isNumber = value.vt != VT_EMPTY && value.vt != VT_BSTR && !(value.vt & (VT_ARRAY | VT_BYREF)) && value.vt != VT_UNKNOWN;
    return isNumber && SUCCEEDED(VariantChangeType(&number, &value, 0, VT_I4)) ? number.lVal : missing;
}

int ContentNode::number(uint32_t id, int missing) const
{
    const Attribute *known = find(id);
    return known ? numberIn(known->value, missing) : missing;
}

void ContentNode::set(uint32_t id, int value)
{
    // Replaces the first match in its place. The overloads for text and variants append instead,
    // so a second value set through them stays hidden behind the first from every lookup that uses
    // find().
    const auto known = std::find_if(m_attributes.begin(), m_attributes.end(), [id](const Attribute &a) { return a.id == id; });
    if (known != m_attributes.end())
        known->value = KVariant(int32_t(value));
    else
        addNumber(id, value);
}

void ContentNode::addNumber(uint32_t id, int value)
{
    m_attributes.push_back({ id, KVariant(int32_t(value)), {}, nullptr });
}

void ContentNode::set(uint32_t id, const QString &text)
{
    m_attributes.push_back({ id, KVariant(text), {}, nullptr });
}

void ContentNode::set(uint32_t id, const KVariant &value)
{
    m_attributes.push_back({ id, value, {}, nullptr });
}

void ContentNode::setBytes(uint32_t id, const QByteArray &bytes)
{
    m_attributes.push_back({ id, {}, bytes, nullptr });
}

ContentNode &ContentNode::addList(uint32_t id)
{
    m_attributes.push_back({ id, {}, {}, std::make_unique<ContentNode>(id) });
    return *m_attributes.back().list;
}

void ContentNode::take(ContentNode &from, uint32_t id, uint32_t as)
{
    // Values and lists are moved out, but the attributes themselves stay in from, where has()
    // still finds them. Both nodes must be different ones: push_back would otherwise grow the
    // vector that is being walked.
    for (Attribute &attribute : from.m_attributes) {
        if (attribute.id == id)
            m_attributes.push_back({ as, std::move(attribute.value), attribute.bytes, std::move(attribute.list) });
    }
}

QString ContentNode::string(uint32_t id) const
{
    // Numbers are not turned into text: an attribute of another type gives a null string, just
    // like a missing one.
    const Attribute *known = find(id);
    return known && known->value.vt == VT_BSTR ? bstrToQString(known->value.bstrVal) : QString();
}

KVariant ContentNode::value(uint32_t id) const
{
    const Attribute *known = find(id);
    return known ? known->value : KVariant();
}

QByteArray ContentNode::bytes(uint32_t id) const
{
    const Attribute *known = find(id);
    return known ? known->bytes : QByteArray();
}

const ContentNode &ContentNode::list(uint32_t id) const
{
    static const ContentNode none;
    const Attribute *known = find(id);
    return known && known->list ? *known->list : none;
}

void ContentNode::forEachList(uint32_t id, const std::function<void(const ContentNode &)> &see) const
{
    for (const Attribute &attribute : m_attributes) {
        if (attribute.id == id && attribute.list)
            see(*attribute.list);
    }
}

void ContentNode::forEachAnyList(const std::function<void(const ContentNode &)> &see) const
{
    for (const Attribute &attribute : m_attributes) {
        if (attribute.list)
            see(*attribute.list);
    }
}

void ContentNode::forEachValue(const std::function<void(uint32_t id, const KVariant &)> &see) const
{
    for (const Attribute &attribute : m_attributes) {
        // isNull rather than isEmpty, so that bytes of length 0 still count as bytes and are left
        // out.
        if (!attribute.list && attribute.bytes.isNull())
            see(attribute.id, attribute.value);
    }
}

void ContentNode::forEachNumber(uint32_t id, const std::function<void(int)> &see) const
{
    for (const Attribute &attribute : m_attributes) {
        // Nothing is converted here, unlike in number(): values of other types are passed over.
        if (attribute.id == id && attribute.value.vt == VT_I4)
            see(attribute.value.lVal);
    }
}

/// By their places.
static void readArray(IKKernDataKeeper *array, ContentNode *to)
{
    const void *data = array->GetData();
    const bool isText = array->GetKind() == IKKernDataKeeper::Texts;
    // The int32 just before the data holds its length in bytes. 12 bytes of numbers make 3 entries
    // with the ids 0, 1 and 2; a length below zero or no data makes none.
    const size_t count = data ? size_t(qMax(0, static_cast<const int32_t *>(data)[-1])) / (isText ? sizeof(WCHAR *) : sizeof(int32_t)) : 0;
    for (size_t i = 0; i < count; ++i) {
        if (isText)
            to->set(uint32_t(i), toQString(static_cast<const WCHAR *const *>(data)[i]));
        else
            to->set(uint32_t(i), static_cast<const int32_t *>(data)[i]);
    }
}

/// Thousands of objects may be the same long file.
static QByteArray held(const char *bytes, int size, ContentNode::Shared *shared)
{
    constexpr int Long = 1 << 16;
    if (size < Long)
        return { bytes, size };
    // One entry for each size. Another file of the same size replaces it, while nodes that took
    // the earlier one keep their bytes through implicit sharing. As the key is the length, memcmp
    // stays inside both arrays.
    QByteArray &known = (*shared)[size];
    if (known.isEmpty() || memcmp(known.constData(), bytes, size_t(size)))
        known = QByteArray(bytes, size);
    return known;
}

void ContentNode::read(IKAttributes *attributes, Shared *shared)
{
    uint32_t id = 0;
    const VARIANT *value = nullptr;
    for (LONG i = 0; i < attributes->GetCount(); ++i) {
        if (FAILED(attributes->GetAt(i, &id, &value)))
            continue;
        // Takes the id now, because reading the size of raw bytes overwrites the variable.
        Attribute attribute { id, {}, {}, nullptr };
        if (value->vt == RawBytes) {
            const VARIANT *size = nullptr; // stands behind them
            const auto *bytes = static_cast<const char *>(value->byref);
            // Moves on even if this fails, so that the size is not read as an attribute of its
            // own.
            if (SUCCEEDED(attributes->GetAt(++i, &id, &size)))
                attribute.bytes = held(bytes, size->lVal, shared);
        } else if (value->vt == VT_BYREF) {
            // VT_BYREF alone, without a type, points to nested attributes, which are read the same
            // way to any depth.
            attribute.list = std::make_unique<ContentNode>(id);
            attribute.list->read(static_cast<IKAttributes *>(value->byref), shared);
        } else if (const auto list = zbase::queryInterface<IKAttributes>(value->vt == VT_UNKNOWN ? value->punkVal : nullptr)) {
            attribute.list = std::make_unique<ContentNode>(id);
            attribute.list->read(list.get(), shared);
        } else if (const auto array = zbase::queryInterface<IKKernDataKeeper>(value->vt == VT_UNKNOWN ? value->punkVal : nullptr)) {
            attribute.list = std::make_unique<ContentNode>(id);
            readArray(array.get(), attribute.list.get());
        } else if (const auto bytes = zbase::queryInterface<IKLockedBuffer>(value->vt == VT_UNKNOWN ? value->punkVal : nullptr)) {
            // Both are kept: bytes() gives the content, and value() the object it came from.
            attribute.bytes = lockedBytes(bytes.get());
            attribute.value = KVariant(*value);
        } else {
            attribute.value = KVariant(*value);
        }
        m_attributes.push_back(std::move(attribute));
    }
}

// ---- The tree ----

HRESULT ContentTree::StartElement(uint32_t tag)
{
    // Without an open element the new one goes under document, which can thus have several
    // children.
    ContentNode &parent = m_open.empty() ? document : *m_open.back();
    parent.children.emplace_back(tag);
    // Pointers to open nodes stay valid because only the children of the innermost open node grow,
    // and none of the open ones is among those.
    m_open.push_back(&parent.children.back());
    return S_OK;
}

HRESULT ContentTree::AddAttributes(IKAttributes *attributes)
{
    if (m_open.empty() || !attributes)
        return E_UNEXPECTED;
    m_open.back()->read(attributes, &m_shared);
    return S_OK;
}

HRESULT ContentTree::AddValue(const VARIANT *value)
{
    if (m_open.empty() || !value)
        return E_UNEXPECTED;
    ContentNode &node = *m_open.back();
    // A later text replaces an earlier one. Types that no branch knows are ignored and still
    // answered with S_OK, so the source goes on.
    if (value->vt == VT_BSTR) {
        node.text = bstrToQString(value->bstrVal);
    } else if (const auto picture = zbase::queryInterface<IKBlipAtom>(value->vt == VT_UNKNOWN ? value->punkVal : nullptr)) {
        node.data = picture->source();
        node.kind = picture->type();
    } else if (const auto medium = zbase::queryInterface<IKExObjAtom>(value->vt == VT_UNKNOWN ? value->punkVal : nullptr)) {
        node.data = medium->data();
        node.name = medium->text(MediaName);
        node.kind = medium->mediaKind();
    } else if (const auto bytes = zbase::queryInterface<IKLockedBuffer>(value->vt == VT_UNKNOWN ? value->punkVal : nullptr)) {
        node.data = zbase::byteSource(lockedBytes(bytes.get()));
    }
    return S_OK;
}

HRESULT ContentTree::EndElement(uint32_t)
{
    if (m_open.empty())
        return E_UNEXPECTED;
    // Closes the innermost element; the tag passed in is not compared.
    m_open.pop_back();
    return S_OK;
}

}
