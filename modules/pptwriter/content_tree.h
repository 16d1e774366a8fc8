#pragma once
// A document as it was told: plain data that any thread may read.
#include "core/base/byte_source.h"
#include "core/base/com_object.h"
#include "core/base/variant.h"
#include "core/markup/content_events.h"

#include <QHash>

#include <functional>
#include <memory>

namespace ppt {

/// An element, or attributes inside an attribute.
class ContentNode {
public:
    explicit ContentNode(uint32_t tag = 0)
        : tag(tag)
    {
    }

    uint32_t tag;
    QString text; ///< its value
    zbase::ByteSourcePtr data; ///< of a picture, film or sound
    QString name; ///< of those
    int kind = 0; ///< of a picture: a BlipType
    std::vector<ContentNode> children;

    /// The first child of that kind; an empty one without it.
    const ContentNode &child(uint32_t tag) const;

    bool has(uint32_t id) const { return find(id); }
    /// Of whatever type it was told.
    int number(uint32_t id, int missing = 0) const;
    QString string(uint32_t id) const;
    KVariant value(uint32_t id) const;
    QByteArray bytes(uint32_t id) const;
    /// The attributes inside the first one with that id; empty ones without it.
    const ContentNode &list(uint32_t id) const;
    void forEachAnyList(const std::function<void(const ContentNode &)> &see) const; ///< their tags are the ids
    void forEachValue(const std::function<void(uint32_t id, const KVariant &)> &see) const; ///< but lists and bytes
    void forEachNumber(uint32_t id, const std::function<void(int)> &see) const;
    void forEachList(uint32_t id, const std::function<void(const ContentNode &)> &see) const;

    /// shared: long bytes that were told before, by their size.
    using Shared = QHash<int, QByteArray>;
    void read(IKAttributes *attributes, Shared *shared);

    // For documents that are put together here. Only lists may be there several times.
    void set(uint32_t id, int value);
    void set(uint32_t id, const QString &text);
    void set(uint32_t id, const KVariant &value);
    void setBytes(uint32_t id, const QByteArray &bytes);
    ContentNode &addList(uint32_t id);
    void addNumber(uint32_t id, int value); ///< one more of them
    /// All with that id, under another one.
    void take(ContentNode &from, uint32_t id, uint32_t as);

private:
    struct Attribute {
        uint32_t id;
        KVariant value;
        QByteArray bytes;
        std::unique_ptr<ContentNode> list;
    };
    const Attribute *find(uint32_t id) const;

    std::vector<Attribute> m_attributes;
};

/// Takes a document as its source tells it.
class ContentTree final : public zbase::KUnknown<IKContentHandler> {
public:
    HRESULT StartElement(uint32_t tag) override;
    HRESULT AddAttributes(IKAttributes *attributes) override;
    HRESULT AddValue(const VARIANT *value) override;
    HRESULT EndElement(uint32_t tag) override;
    HRESULT StartDocument(ZVALUE) override { return S_OK; }
    HRESULT EndDocument(BOOL) override { return S_OK; }

    ContentNode document;

private:
    std::vector<ContentNode *> m_open;
    ContentNode::Shared m_shared;
};

}
