#pragma once
// The whole content of a text stream as a value. Copies share everything, so a copy is the undo image.
#include "core/base/ptr.h"
#include "core/store/property_bag.h"
#include "core/text/text_ids.h"
#include "core/text/text_stream_face.h"

#include <QString>
#include <QVector>

class KPlaceholderFilter;
class KTextStreamBase;

/// A paragraph's identity: lives as long as somebody holds it, also after its paragraph is gone.
class TxParaUnit final : public zbase::KUnknown<ITextParagraph> {
public:
    explicit TxParaUnit(KTextStreamBase *stream)
        : m_stream(stream)
    {
    }
    HRESULT GetRange(TxBeanGCPRange *out, int reserved) override;
    HRESULT GetPropertyBag(zav::KPropertyBag **out) override;
    ITextStream *GetParagraphStream() override;
    /// The stream dies before its holders.
    void detach() { m_stream = nullptr; }

private:
    int index() const;

    KTextStreamBase *m_stream;
};

struct TxSpan {
    int length = 0;
    zav::KPropertyBagRef chp;
};
Q_DECLARE_TYPEINFO(TxSpan, Q_MOVABLE_TYPE);

struct TxPara {
    int length = 0; ///< with its mark
    zav::KPropertyBagRef pap;
    zbase::tv_stdptr<TxParaUnit> unit; ///< made when somebody asks
};
Q_DECLARE_TYPEINFO(TxPara, Q_MOVABLE_TYPE);

struct TxField {
    int pos = 0;
    zbase::tv_stdptr<KPlaceholderFilter> filter;
};
Q_DECLARE_TYPEINFO(TxField, Q_MOVABLE_TYPE);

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

/// Paragraphs that an edit made or removed.
struct TxParaChanges {
    struct Pair {
        zbase::tv_stdptr<TxParaUnit> added, related;
    };
    QVector<zbase::tv_stdptr<TxParaUnit>> removed;
    QVector<Pair> added;
};

struct TxData {
    QString text; ///< ends with a paragraph mark once init() has run
    QVector<TxSpan> spans; ///< cover the text; equal neighbours are one
    QVector<TxPara> paras; ///< each ends behind its mark
    QVector<TxField> fields; ///< by position
    QVector<TxListEntry> lists;
    zbase::tv_stdptr<IKTextStyles> boxStyles;
    int textType = TextTypeOther;

    /// One empty paragraph.
    void init(const zav::KPropertyBagRef &chp, const zav::KPropertyBagRef &pap);

    /// The only place where text changes. The last mark must stay: removed ends before it, or the new text ends with one.
    /// New paragraphs take the properties of the one that they split; a joined one keeps those of its first part.
    void replace(int pos, int removed, QStringView added, const zav::KPropertyBagRef &chp,
        TxParaChanges *changes = nullptr);
    void addField(int pos, KPlaceholderFilter *filter);

    /// Whole characters and whole paragraphs touched by the range.
    void applyChp(TxBeanGCPRange range, const zav::KPropertyBag *bag, int mode);
    void applyPap(TxBeanGCPRange range, const zav::KPropertyBag *bag, int mode);

    /// Index of the run or paragraph that holds the position; the end of the text belongs to the last. -1: none.
    int spanAt(int pos, int *start = nullptr) const;
    int paraAt(int pos, int *start = nullptr) const;
    int spanStart(int index) const;
    int paraStart(int index) const;
    /// The first field at or behind the position.
    int fieldAt(int pos) const;

    /// Fails loudly in debug builds when the tables do not fit the text.
    void check() const;

private:
    // The last answers: edits and readers walk through neighbours.
    struct Place {
        int index = 0;
        int start = 0;
    };
    template <class Item>
    static int locate(const QVector<Item> &items, int pos, Place &place);
    template <class Item>
    static int startOf(const QVector<Item> &items, int index, Place &place);

    void splitSpan(int pos);
    void joinSpans(int first, int last);
    void replaceParas(int pos, int removed, QStringView added, TxParaChanges *changes);

    mutable Place m_span;
    mutable Place m_para;
};

/// The bag after a change of the given mode. Equal inputs should be passed once, so that runs go on sharing bags.
zav::KPropertyBagRef appliedBag(const zav::KPropertyBagRef &target, const zav::KPropertyBag *change, int mode);
