#pragma once
// The equations of one text frame.
#include "core/base/com_object.h"
#include "core/maths/math_layout.h"
#include "core/text/math_face.h"

#include <map>
#include <memory>
#include <optional>

class AbstractTextStream;
namespace drawing {
class AbstractTextFrame;
}

/// The equations of a text frame: where they are and how they are built. Ranges count in the text.
struct IKOMathMgr : IKOMathTextFace {
    /// In the order of the text.
    virtual const QVector<TxBeanGCPRange> &equations() const = 0;
    /// Those that share a character with the range; for an empty range the one that holds its position.
    virtual QVector<TxBeanGCPRange> GetTopMaths(const TxBeanGCPRange &range) const = 0;
    /// Positions in the tree count in the text.
    virtual omath::List tree(const TxBeanGCPRange &equation) const = 0;
    virtual omath::MathPlace placeOf(const TxBeanGCPRange &equation) const = 0;
    /// The same as it is seen: an equation with text beside it stands in a line.
    virtual omath::MathPlace shownPlace(const TxBeanGCPRange &equation) const = 0;
    /// The equation that the caret stands in, also at its ends while it is edited.
    virtual bool editedMath(TxBeanGCPRange *range) const = 0;
    /// What is typed at the position belongs to the equation there, or stays outside.
    virtual void EnterEdit(int position) = 0;
    virtual void LeaveEdit() = 0;
    /// Words in the equation end here: what is typed next is mathematics again.
    virtual void endText(int position) = 0;
    virtual AbstractTextStream *stream() const = 0;
};
Z_IID(IKOMathMgr, "5F5531E4-56DE-4F46-BD26-A24FC6E238A9")

class KOMathMgr final : public zbase::KUnknown<IKOMathMgr> {
public:
    /// The frame outlives its manager.
    explicit KOMathMgr(drawing::AbstractTextFrame *frame);
    ~KOMathMgr() override;

    bool hasMath() const override;
    bool mathRangeAt(int position, TxBeanGCPRange *range) const override;
    IMathLayout *layout(const TxBeanGCPRange &math, double width, double scale, ITextStream *shown) override;
    void ensureMathValidOnTextInsert(int position, int n) override;
    void ensureMathValidOnTextDelete(TxBeanGCPRange *range, bool byUser) override;
    void enusureMathPropChangeIntegrity(TxBeanGCPRange *range) override;
    void makeRangeIntegral(TxBeanGCPRange *range) const override;
    bool IsEditingMath() const override;
    bool isVariable(int position) const override;
    void fitInserted(int position, QString &text, zav::KPropertyBagRef &chp) override;
    void align(const TxBeanGCPRange &range, int alignment) override;
    void selectionMoved(const TxBeanGCPRange &selection) override;

    const QVector<TxBeanGCPRange> &equations() const override;
    QVector<TxBeanGCPRange> GetTopMaths(const TxBeanGCPRange &range) const override;
    omath::List tree(const TxBeanGCPRange &equation) const override;
    omath::MathPlace placeOf(const TxBeanGCPRange &equation) const override;
    omath::MathPlace shownPlace(const TxBeanGCPRange &equation) const override;
    bool editedMath(TxBeanGCPRange *range) const override;
    void EnterEdit(int position) override;
    void LeaveEdit() override;
    void endText(int position) override { m_textEnd = position; }
    void LockMathEdit(bool on) override { m_locks += on ? 1 : -1; }
    AbstractTextStream *stream() const override;

private:
    omath::Source source(const TxBeanGCPRange &equation, double width, double scale, ITextStream *shown) const;
    bool isAlone(const TxBeanGCPRange &equation) const;
    void find() const;

    drawing::AbstractTextFrame *m_frame;
    mutable const AbstractTextStream *m_known = nullptr; ///< the text that m_equations belong to
    mutable uint32_t m_revision = 0;
    mutable QVector<TxBeanGCPRange> m_equations;
    mutable std::optional<std::pair<int, omath::List>> m_tree; ///< the last one that was asked for, by its start
    int m_locks = 0;
    int m_textEnd = -1; ///< where what is typed is no text, though it follows one
    int m_caret = -1; ///< where somebody types into an equation, maybe at its end; -1: nobody does

    struct Cached {
        std::unique_ptr<omath::Layout> layout;
        uint32_t revision; ///< when it was last asked for
    };
    using Key = std::pair<uint, int>; ///< what the text looks like, where it starts
    std::multimap<Key, Cached> m_layouts;
    uint32_t m_tidied = 0; ///< the revision at which the last unused ones went
};
