#pragma once
// Named formats for the levels of texts.
#include "core/base/com_object.h"
#include "core/base/ptr.h"
#include "core/store/atom.h"
#include "core/store/property_bag.h"
#include "core/text/text_ids.h"

#include <QList>
#include <QMap>
#include <QVector>

/// A numbered or picture list. Entries are values: equal ones share an index, none is changed in place.
struct TxListEntry {
    int style = 3;
    int start = 1;
    int picture = -1;

    friend bool operator==(const TxListEntry &a, const TxListEntry &b)
    {
        return a.style == b.style && a.start == b.start && a.picture == b.picture;
    }
};
Q_DECLARE_TYPEINFO(TxListEntry, Q_PRIMITIVE_TYPE);

/// A list entry as others see it: values of its own, changed only by storing them again.
class KAutoNum : public zbase::KUnknown<IUnknown> {
public:
    KAutoNum() = default;
    explicit KAutoNum(const TxListEntry &entry)
        : m_entry(entry)
    {
    }
    int style() const { return m_entry.style; }
    int start() const { return m_entry.start; }
    /// Index of a picture bullet, -1 = numbers.
    int picture() const { return m_entry.picture; }
    const TxListEntry &entry() const { return m_entry; }

private:
    TxListEntry m_entry;
};

namespace zav {

/// One format: the character or paragraph properties of a level. Other styles may build on it.
/// An atom of the document, so that changes are undone.
class KStyle : public KDTDAtom, public DlAtomDataImpl<IKAtomData>, public IKPropertyBagOwner {
    Z_MAP_BEGIN(KStyle)
    Z_ITEM(IKAtomData)
    Z_ITEM(IKPropertyBagOwner)
    Z_MAP_END
public:
    enum Kind { Paragraph = 1, Character = 2 };

    KStyle(uint32_t id, Kind kind);

    uint32_t id() const { return m_id; }
    Kind kind() const { return m_kind; }

    HRESULT GetPropertyBag(KPropertyBag **out) override;
    HRESULT SetPropertyBag(KPropertyBag *bag);
    /// Borrowed; never null.
    KPropertyBag *bag() const { return m_bag.get(); }
    HRESULT setProperty(uint32_t id, ZVALUE value);

    /// The list of paragraphs of this level; null when the style has none of its own.
    const TxListEntry *list() const { return m_hasList ? &m_list : nullptr; }
    void setList(const TxListEntry &list);
    void clearList();

private:
    uint32_t m_id;
    Kind m_kind;
    bool m_hasList = false;
    TxListEntry m_list;
    KPropertyBagRef m_bag;
};

}

/// Grows with each change of any style, though not with undoing. What followed from styles may be out of date then.
uint32_t txStyleChanges();

/// Styles by id. Ids: the level for characters, the level with 0x40000000 for paragraphs.
struct IKTextStyleSheet : IUnknown {
    /// Null when there is none; no reference.
    virtual zav::KStyle *GetStyle(uint32_t id) = 0;
    /// The style of this id, made when new; the bag may be null. No reference.
    virtual HRESULT CreateStyle(uint32_t id, int kind, zav::KPropertyBag *bag, int reserved, zav::KStyle **out) = 0;
    virtual HRESULT RemoveStyle(uint32_t id) = 0;
};
Z_NAMED_IID(IKTextStyleSheet)

namespace zav {

class KStyleSheet : public KDTDAtom, public DlAtomDataImpl<IKAtomData>, public IKTextStyleSheet {
    Z_MAP_BEGIN(KStyleSheet)
    Z_ITEM(IKAtomData)
    Z_ITEM(IKTextStyleSheet)
    Z_MAP_END
public:
    KStyle *GetStyle(uint32_t id) override;
    HRESULT CreateStyle(uint32_t id, int kind, KPropertyBag *bag, int reserved, KStyle **out) override;
    HRESULT RemoveStyle(uint32_t id) override;

    /// The level's style; null when the sheet has none.
    KStyle *level(int level, bool isPara) const;
    /// The same, made when new.
    KStyle *ensureLevel(int level, bool isPara);
    bool isEmpty() const { return m_styles.isEmpty(); }

    /// An empty sheet in the document's store; null: without undo.
    static zbase::tv_stdptr<KStyleSheet> create(IKDataLayer *layer);
    /// A sheet of its own with the same formats.
    zbase::tv_stdptr<KStyleSheet> clone(IKDataLayer *layer) const;

private:
    QMap<uint32_t, zbase::tv_stdptr<KStyle>> m_styles;
};

}

/// Style id of a level in a sheet.
constexpr uint32_t _GetTSIdByLevel(int level, int isPara)
{
    return (static_cast<uint32_t>(level) & 0xFFFF) | (isPara ? 0x40000000u : 0u);
}

/// Style sheets of several text types, with their lists: a master's text styles, or those of one text.
struct IKTextStyles : IUnknown {
    virtual HRESULT GetAutoNum(int type, int level, int *style, int *start) = 0;
    /// Without a reference; null when the level has no list.
    virtual KAutoNum *GetAutoNum(int type, int level) = 0;
    virtual HRESULT SetAutoNum(int type, int level, int style, int start) = 0;
    virtual HRESULT GetImageIndex(int type, int level, int *index) = 0;
    virtual HRESULT SetImageIndex(int type, int level, int index) = 0;
    /// Without a reference; S_FALSE and null when the type has none.
    virtual HRESULT GetStyleSheet(int type, zav::KStyleSheet **out) = 0;
    virtual HRESULT GetStyle(int type, int level, int isPara, zav::KStyle **out) = 0;
    virtual HRESULT GetTabStops(int type, int level, ZVALUE *block) = 0;
    virtual HRESULT SetTabStops(int type, int level, ZVALUE block) = 0;
    virtual HRESULT GetIndent(int type, int level, int *left, int *first) = 0;
    virtual HRESULT SetIndent(int type, int level, int left, int first) = 0;
    virtual HRESULT UpdateProxy() = 0;
    virtual HRESULT ClearAutoMap() = 0;
    virtual bool HasTextList(int type) = 0;
    virtual HRESULT ClearAutoNum(int type, int level) = 0;
    virtual HRESULT ResetStyle(int type) = 0;
};
Z_NAMED_IID(IKTextStyles)

struct IKTextInShapeStyles : IKTextStyles {
    /// Default formats of new text; with a reference.
    virtual HRESULT GetDefaultPara(zav::KPropertyBag **out) = 0;
    virtual HRESULT SetDefaultPara(zav::KPropertyBag *bag) = 0;
    virtual HRESULT GetDefaultSpan(zav::KPropertyBag **out) = 0;
    virtual HRESULT SetDefaultSpan(zav::KPropertyBag *bag) = 0;
};
Z_IID(IKTextInShapeStyles, "B9D4CDDE-2FE2-4C03-8B04-E107B6F1063C")

/// Sheets, lists and defaults of a set of text styles, as an atom of the document.
class TxStyleSource : public zav::KDTDAtom, public DlAtomDataImpl<IKAtomData> {
public:
    QMap<int, zbase::tv_stdptr<zav::KStyleSheet>> sheets; ///< by text type
    zav::KPropertyBagRef defaultPara, defaultSpan;
};

class KTextInShapeStyles : public IKTextInShapeStyles {
    Z_MAP_BEGIN(KTextInShapeStyles)
    Z_ITEM(IKTextInShapeStyles)
    Z_ITEM(IKTextStyles)
    Z_MAP_END
public:
    KTextInShapeStyles() = default;
    /// Over a source that exists, such as that of a master.
    explicit KTextInShapeStyles(TxStyleSource *source)
        : m_source(source)
    {
    }

    /// Makes the source in the layer, and the default styles unless the layer has them.
    HRESULT CreateInShape(IKDataLayer *layer, int a, int b);

    HRESULT GetAutoNum(int type, int level, int *style, int *start) override;
    KAutoNum *GetAutoNum(int type, int level) override;
    HRESULT SetAutoNum(int type, int level, int style, int start) override;
    HRESULT GetImageIndex(int type, int level, int *index) override;
    HRESULT SetImageIndex(int type, int level, int index) override;
    HRESULT GetStyleSheet(int type, zav::KStyleSheet **out) override;
    HRESULT GetStyle(int type, int level, int isPara, zav::KStyle **out) override;
    HRESULT GetTabStops(int type, int level, ZVALUE *block) override;
    HRESULT SetTabStops(int type, int level, ZVALUE block) override;
    HRESULT GetIndent(int type, int level, int *left, int *first) override;
    HRESULT SetIndent(int type, int level, int left, int first) override;
    HRESULT UpdateProxy() override { return S_OK; }
    HRESULT ClearAutoMap() override { return S_OK; }
    bool HasTextList(int type) override;
    HRESULT ClearAutoNum(int type, int level) override;
    HRESULT ResetStyle(int type) override;
    HRESULT GetDefaultPara(zav::KPropertyBag **out) override;
    HRESULT SetDefaultPara(zav::KPropertyBag *bag) override;
    HRESULT GetDefaultSpan(zav::KPropertyBag **out) override;
    HRESULT SetDefaultSpan(zav::KPropertyBag *bag) override;

    TxStyleSource *source() const { return m_source.get(); }
    /// The sheet of a type, made when new. Readers of files fill it.
    zav::KStyleSheet *ensureSheet(int type);

protected:
    virtual ~KTextInShapeStyles() = default;
    virtual HRESULT CreateDefaultStyles();
    /// Into the sheet of shapes; the style builds on the one before it.
    HRESULT _CreateInShapeStyle(uint32_t id, int kind, zav::KPropertyBag *bag, zav::KStyle **out = nullptr);

    IKDataLayer *m_layer = nullptr;

private:
    TxStyleSource *edit();

    zbase::tv_stdptr<TxStyleSource> m_source;
    zbase::tv_stdptr<KAutoNum> m_answer;
};

/// Text styles of a master (mode 1) or of tables (mode 0).
HRESULT _TxCreateStyleSource(IKDataLayer *layer, IUnknown **out, int mode);
HRESULT _TxCreateTextStyles(IKDataLayer *layer, IUnknown *source, IKTextStyles **out);
/// A text's own list styles once more, for another text; null when there are none.
zbase::tv_stdptr<IKTextStyles> _TxCloneTextStyles(IKTextStyles *styles, IKDataLayer *layer);

/// The level's styles out of the sheets, in order.
HRESULT __TxGetStyleList(int level, int isPara, const QList<zav::KStyleSheet *> &sheets, QList<zav::KStyle *> &out);
/// The first style of the list that sets the property decides. S_OK when one did; else value keeps the default.
HRESULT __TxGetTextStyleProp(const QList<zav::KStyle *> &styles, uint32_t id, ZVALUE &value, int &missing, int reserved);
