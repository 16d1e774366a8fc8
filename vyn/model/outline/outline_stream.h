#pragma once
// Titles and texts of all slides as one text. It has no letter of its own: every answer comes from the slides, every
// change goes there.
#include "core/base/com_object.h"
#include "core/text/text_range.h"
#include "core/text/text_stream_face.h"

#include <QString>

#include <functional>
#include <set>
#include <utility>
#include <vector>

class VynIndividualShape;
struct IPresentation;
struct ISlide;

/// Titles, and what else of a slide belongs into an outline.
bool isOutlineTitle(const VynIndividualShape *shape);
bool isOutlineBodyPlaceholder(const VynIndividualShape *shape);
/// The title first, wherever it lies among the shapes. Empty texts only if all are wanted, or these are in `shown`.
std::vector<VynIndividualShape *> slidePlaceholderShapes(
    ISlide *slide, bool withEmpty, const std::set<const VynIndividualShape *> &shown = {});

/// One title or text of a slide within the outline.
struct KVynObjUnit {
    int start = 0, length = 1; ///< with its last mark
    uint32_t revision = 0; ///< of its text
    VynIndividualShape *shape = nullptr; ///< null: the title that the slide lacks
    AbstractTextStream *text = nullptr; ///< null while nobody has written there
    QString letters; ///< as they were last seen, to find out what others changed
    int slide = 0;
    bool isTitle = true;
    int firstPara = 0, firstSpan = 0, firstField = 0; ///< counted through the outline

    int end() const { return start + length; }
};

/// Owned by its frame; the presentation outlives both.
class KVynOutlineTextStream : public AbstractTextStream {
    Z_MAP_BEGIN(KVynOutlineTextStream)
    Z_ITEM(ITextStream)
    Z_MAP_END
public:
    void setPresentation(IPresentation *presentation) { m_presentation = presentation; }
    IPresentation *presentation() const { return m_presentation; }

    /// Brings everything in line with the slides. Cheap when nothing has changed. All other calls begin with it.
    void sync();
    /// The place behind what others changed since the last call; -1: nothing.
    int takeChange() { return std::exchange(m_changedUpTo, -1); }
    const std::vector<KVynObjUnit> &units();
    /// Null without slides.
    const KVynObjUnit *locateUnit(int position);
    /// False for slides that are not there.
    bool slideTextRange(int slide, int *start, int *end);
    /// Of a place in a slide's own text; -1: not shown here.
    int positionOf(const drawing::AbstractTextFrame *frame, int position);
    /// An empty text that is about to be filled.
    void showPlaceholder(VynIndividualShape *shape);
    /// It goes when the caret has left it.
    void caretMoved(int position);
    std::vector<TxPart> partsOf(const TxBeanGCPRange &range) override;
    TxBeanGCPRange integralRange(TxBeanGCPRange range) const override;
    uint32_t revision() const override;

    int GetLength() override;
    HRESULT InsertText(int pos, int replaced, const WCHAR *text, int n, IKTextFont *font, int flag) override;
    HRESULT InsertTextEx(int pos, int replaced, const WCHAR *text, int n, zav::KPropertyBag *bag, int flag) override;
    HRESULT InsertParagraph(int pos, WCHAR mark) override;
    HRESULT InsertPlaceholder(int pos, KPlaceholderFilter *filter, IKTextFont *font) override;
    HRESULT InsertPlaceholderRaw(int pos, KPlaceholderFilter *filter, zav::KPropertyBag *bag) override;
    /// Each text keeps its last mark; which slides go is decided elsewhere.
    HRESULT DeleteText(const TxBeanGCPRange *ranges, int count, int keepMark, int flag) override;
    HRESULT SetTextFont(
        const TxBeanGCPRange *ranges, int count, IKTextFont *font, int mode, int a, int b, int *span) override;
    HRESULT SetTextPara(const TxBeanGCPRange *ranges, int count, IKTextPara *para, int mode, int a, int b) override;
    HRESULT SetTextProp(const TxBeanGCPRange &range, zav::KPropertyBag *bag, int mode, int a, int b, int *span) override;
    HRESULT SetParaProp(const TxBeanGCPRange &range, zav::KPropertyBag *bag, int mode, int a, int b) override;

    HRESULT GetText(WCHAR *buffer, int capacity, const TxBeanGCPRange *range) override;
    WCHAR GetTextChar(int pos) override;
    const WCHAR *GetTextContent(int pos) override;
    HRESULT GetTextFonts(const TxBeanGCPRange *range, int flag, IKTextFont **out) override;
    HRESULT GetTextParas(const TxBeanGCPRange *range, int flag, IKTextPara **out) override;
    int LocateSpanGCP(int pos) override;
    int LocateParaGCP(int pos) override;
    int GetSpanCount() override;
    int GetParaCount() override;
    HRESULT GetCurTextFont(int span, KTextFontBase **out, TxBeanGCPRange *range) override;
    HRESULT GetCurTextPara(int para, KTextParaBase **out, TxBeanGCPRange *range) override;
    HRESULT GetTextFontByIndex(int span, int notAll, IKTextFont **out, TxBeanGCPRange *range) override;
    HRESULT GetTextParaByIndex(int para, int notAll, IKTextPara **out, TxBeanGCPRange *range) override;
    HRESULT GetCurChpx(int span, zav::KPropertyBag **out, TxBeanGCPRange *range) override;
    HRESULT GetCurPapx(int para, zav::KPropertyBag **out, TxBeanGCPRange *range, int reserved) override;
    ITextParagraph *GetParaUnit(int para) override;
    HRESULT FindSegmentation(int pos, int direction, int *out, int flag) override;
    int GetPlaceholderCount() override;
    HRESULT GetPlaceholder(int index, int &pos, KPlaceholderFilter **out) override;
    HRESULT GetPlaceholder(int pos, KPlaceholderFilter **out) override;
    HRESULT GetAutonum(int number, int flag, int pos, int *style, int *start, int mode) override;
    HRESULT GetImageHandle(int number, int flag, IKBlipAtom **out, int *index, int *pos) override;
    int GetRenderNumber(int pos) override;
    HRESULT ClearAutoMap() override;
    KTextRangeRegister *GetTextRangeRegister() override { return &m_rangeRegister; }
    IKTransactionTool *GetTransaction() override;

protected:
    ~KVynOutlineTextStream() override = default;

private:
    /// A unit whose text has that paragraph, run or field, counted through the outline.
    const KVynObjUnit *unitWith(int KVynObjUnit::*first, int index, int count);
    std::vector<KVynObjUnit> listUnits(int *paras, int *spans, int *fields) const;
    void moveRanges(const std::vector<KVynObjUnit> &now);
    /// Calls for each text that the range touches, from the last one on, so that earlier positions stay true.
    HRESULT forUnits(const TxBeanGCPRange &range,
        const std::function<HRESULT(AbstractTextStream *, const TxBeanGCPRange &own)> &change);
    /// Writes into the text at a position, and moves ranges exactly.
    HRESULT write(int pos, int replaced, const std::function<HRESULT(AbstractTextStream *, int own)> &change);
    HRESULT asWrittenHere(AbstractTextStream *text, const std::function<HRESULT()> &change) const;
    /// Instead of sync() when only this text was changed, and ranges are right: to ask all slides after each word of many would take
    /// minutes. revision: of the text before.
    void followText(KVynObjUnit &unit, uint32_t revision);

    IPresentation *m_presentation = nullptr;
    std::vector<KVynObjUnit> m_units;
    std::set<const VynIndividualShape *> m_shown;
    KTextRangeRegister m_rangeRegister;
    QString m_joined; ///< made when somebody asks for all of it
    uint32_t m_changeNumber = 0;
    int m_changedUpTo = -1;
    int m_length = 0, m_paras = 0, m_spans = 0, m_fields = 0;
    bool m_isKnown = false, m_isWriting = false;
};
