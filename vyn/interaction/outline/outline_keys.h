#pragma once
#include "vyn/model/textedit/typing_rules.h"

class KVynOutlineTextStream;
class Outline;

/// Types in an outline. Within a title or text it works as on the slide; beyond that keys change slides.
class KOutlineTxFilterHelper : public KVynTxFilterHelper {
public:
    /// Puts text in the place of what is selected, within the caller's step. insert gets a text and a position, and
    /// answers how many characters came in; negative: none could. In a title paragraphs begin slides.
    HRESULT replaceSelection(const std::function<int(AbstractTextStream *, int)> &insert);
    HRESULT deleteSelection();
    HRESULT OnSelectionMoved() override;
    int insertDropped(int position, const std::function<int(AbstractTextStream *, int)> &insert) override;
    bool moveDropped(int position) override;
    bool removeDragged(IKTextRange *range) override;

protected:
    bool filterKeyCode(ULONG, ZAV_ShiftState) override { return false; }
    HRESULT _TypeChar(const WCHAR *text, int n) override;
    HRESULT _TypeEnter(ZAV_ShiftState shift) override;
    HRESULT _TypeTab(int force) override;
    HRESULT _TypeShiftTab(int force) override;
    HRESULT moveParagraphs(bool up) override;
    void placeCaret(int position) override { placeSelection(position, position); }
    HRESULT _Delete(ULONG key, ZAV_ShiftState shift, int flag) override;
    HRESULT _Deal_PageDown_PageUp(ULONG key, ZAV_ShiftState shift) override;
    int _Hit_Autonum(int, int) override { return 0; }

private:
    KVynOutlineTextStream *outline() const;
    /// What the user answers before slides go with more on them than their text.
    bool CanDeleteSlides(bool slidesGo, int firstSlide, int lastSlide) const;
    bool mayReplace(const TxBeanGCPRange &range) const;
    /// One step, which begins with what is selected gone. The edit gets the caret and answers a new one.
    HRESULT changeSlides(Run run, const TxBeanGCPRange &gone, const std::function<int(Outline &, int)> &edit);
    void placeSelection(int ref, int insertion);
    HRESULT indent(int by);

    TxBeanGCPRange m_moved; ///< the text of slides that a drag has moved
};
