#pragma once
// The whole content of a text stream as a value. Copies share everything, so a copy is the undo image.
#include "core/base/com_object.h"
#include "core/base/ptr.h"
#include "core/store/property_bag.h"
#include "core/text/field.h"
#include "core/text/text_stream_face.h"
#include "core/text/text_styles.h"

#include <QString>
#include <QVector>
#include <atomic>
#include <vector>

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

/// Words that do something when they are clicked.
struct TxLink {
    ZVALUE actions; ///< of Chp::Actions
    TxBeanGCPRange range;
};

struct TxData {
    QString text; ///< ends with a paragraph mark once init() has run
    QVector<TxSpan> spans; ///< cover the text; equal neighbours in a paragraph are one, none reaches over a mark
    QVector<TxPara> paras; ///< each ends behind its mark
    QVector<TxField> fields; ///< by position
    QVector<TxListEntry> lists;
    zbase::tv_stdptr<IKTextStyles> boxStyles;
    int textType = TextTypeOther;

    /// One empty paragraph.
    void init(const zav::KPropertyBagRef &chp, const zav::KPropertyBagRef &pap);

    /// The only place where text changes. The last mark must stay: removed ends before it, or the new text ends with one.
    /// New paragraphs take the properties of the one that they split; a joined one keeps those of its first part.
    void replace(int pos, int removed, QStringView added, const zav::KPropertyBagRef &chp);
    /// The look that new text there takes when none is given.
    const zav::KPropertyBagRef &lookOfNew(int pos, int removed) const;
    /// What others look like that come in place of these words, without their links and fields. Null where there are none.
    zav::KPropertyBagRef lookOfWords(TxBeanGCPRange range) const;
    void addField(int pos, KPlaceholderFilter *filter);
    /// Whole ones whose words a change there touches; behind or before them is beside.
    std::vector<TxLink> linksIn(TxBeanGCPRange range) const;
    /// With all links that stand there without a blank: "www.", a name and ".com" are one address to people.
    TxBeanGCPRange linkedWord(const TxBeanGCPRange &range) const;
    /// Within that range. Its words stay.
    void endLink(const TxLink &link);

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

    /// Brings runs between two positions into order: styles differ from paragraph to paragraph, so a run ends with its own.
    void settleSpans(int from, int to);

    /// Equal values, and the same fields.
    bool isEqual(const TxData &other) const;

    /// Runs and paragraphs fit the text. Debug builds ask after every change.
    bool check() const;

private:
    // The last answer: edits and readers walk through neighbours. One word, since worker threads read too.
    class Place {
    public:
        Place() = default;
        Place(const Place &other)
            : m_word(other.m_word.load(std::memory_order_relaxed))
        {
        }
        Place &operator=(const Place &other)
        {
            m_word.store(other.m_word.load(std::memory_order_relaxed), std::memory_order_relaxed);
            return *this;
        }
        void set(int index, int start) const
        {
            m_word.store(uint64_t(uint32_t(index)) << 32 | uint32_t(start), std::memory_order_relaxed);
        }
        void get(int &index, int &start) const
        {
            const uint64_t word = m_word.load(std::memory_order_relaxed);
            index = int(word >> 32);
            start = int(word);
        }

    private:
        mutable std::atomic<uint64_t> m_word { 0 };
    };
    template <class Item>
    static int locate(const QVector<Item> &items, int pos, const Place &place, int *start);
    template <class Item>
    static int startOf(const QVector<Item> &items, int index, const Place &place);

    /// Index of the run that begins at the position.
    int splitSpan(int pos);
    /// Typing: a run takes the new characters in.
    bool growSpan(int pos, QStringView added, const zav::KPropertyBagRef &chp);
    void replaceSpans(int pos, int removed, int added, const zav::KPropertyBagRef &chp);
    void replaceParas(int pos, int removed, QStringView added);

    Place m_spanPlace;
    Place m_paraPlace;
};

/// Shared bags without a property.
const zav::KPropertyBagRef &emptyTextBag();
const zav::KPropertyBagRef &emptyParaBag();

/// The bag after a change of the given mode. Equal inputs should be passed once, so that runs go on sharing bags.
zav::KPropertyBagRef appliedBag(const zav::KPropertyBagRef &target, const zav::KPropertyBag *change, int mode);
