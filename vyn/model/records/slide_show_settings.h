/*
 * Declares the settings of a slide show as an interface and the record that implements it. Most
 * accessors are one-liners over two kinds of storage: properties of their own for numbers, text
 * and objects, and bits of the shared Flags property for the rest. Reads go through flag and
 * choice, writes through SetFlag and setChoice, so the bit layout stays in the private Flag enum.
 * The settings are independent of each other: setting one doesn't adjust another.
 */
#pragma once
#include "core/store/atom.h"
#include "vyn/model/records/named_slide_shows.h"

namespace drawing {
// A declaration is enough here, since colors are passed by pointer or reference only.
class Color;
}

/// How the slide show of a presentation runs.
struct ISlideShowSettings : IUnknown {
    enum AdvanceMode : int { AdvanceManually = 1, AdvanceOnTime = 2 };
    // The numbers of ShowType and RangeType are those that choice and setChoice count in: 1 for
    // neither bit, 2 for the first bit passed, 3 for the second. Renumbering them would break that
    // mapping.
    enum ShowType : int { ShowBySpeaker = 1, ShowInWindow = 2, ShowAtKiosk = 3 };
    enum RangeType : int { ShowAll = 1, ShowRange = 2, ShowNamed = 3 };

    virtual HRESULT GetNamedSlideShows(INamedSlideShows **out) = 0;
    /// Replaces the collection by an empty one.
    virtual HRESULT CreateNamedSlideShows(INamedSlideShows **out) = 0;
    // Unknown modes and types change nothing.
    virtual HRESULT GetAdvanceMode(int *out) = 0;
    virtual HRESULT SetAdvanceMode(int mode) = 0;
    virtual HRESULT GetStartSlide(int *out) = 0;
    // Stored as given, without a check against the end or the number of slides. It doesn't switch
    // the range type to ShowRange either; callers do that themselves.
    virtual HRESULT SetStartSlide(int slide) = 0;
    virtual HRESULT GetEndSlide(int *out) = 0;
    virtual HRESULT SetEndSlide(int slide) = 0;
    virtual HRESULT GetLoopUntilStopped(int *out) = 0;
    // As with the other switches, any number but 0 means on, and the getter answers 1 or 0.
    virtual HRESULT SetLoopUntilStopped(int on) = 0;
    virtual HRESULT GetShowScrollbar(int *out) = 0;
    virtual HRESULT SetShowScrollbar(int on) = 0;
    virtual HRESULT GetShowType(int *out) = 0;
    virtual HRESULT SetShowType(int type) = 0;
    virtual HRESULT GetShowWithAnimation(int *out) = 0;
    virtual HRESULT SetShowWithAnimation(int on) = 0;
    virtual HRESULT GetShowWithoutNarration(int *out) = 0;
    virtual HRESULT SetShowWithoutNarration(int on) = 0;
    virtual HRESULT GetOptionBit10(int *out) = 0;
    virtual HRESULT SetOptionBit10(int on) = 0;
    virtual HRESULT GetSlideShowName(const WCHAR **out) = 0;
    // Just the text: nothing here checks that the collection has a show of this name, and the
    // range type stays as it is.
    virtual HRESULT SetSlideShowName(const WCHAR *name) = 0;
    virtual HRESULT GetRangeType(int *out) = 0;
    virtual HRESULT SetRangeType(int type) = 0;
    virtual HRESULT GetOptionBit9(int *out) = 0;
    virtual HRESULT SetOptionBit9(int on) = 0;
    /// S_FALSE while none is set.
    virtual HRESULT GetPointerColor(drawing::Color *out) = 0;
    // A color can be replaced but not removed singly; reset drops both.
    virtual HRESULT SetPointerColor(const drawing::Color &color) = 0;
    virtual HRESULT GetSecondColor(drawing::Color *out) = 0;
    virtual HRESULT SetSecondColor(const drawing::Color &color) = 0;
    /// Of a kiosk show.
    virtual HRESULT GetRestartTime(int *out) = 0;
    // Kept whatever the show type is, so it survives a change to another type and back.
    virtual HRESULT SetRestartTime(int time) = 0;
    // The packed integer as it is stored, 0x703 in a new record.
    virtual HRESULT GetFlags(int *out) = 0;
    // Sets or clears exactly the bits of the mask. For show and range types use their own setters,
    // which clear the other bit of the pair first.
    virtual HRESULT SetFlag(int mask, int on) = 0;
    /// As in a new presentation. The named shows stay.
    virtual void reset() = 0;
};
Z_IID(ISlideShowSettings, "45F51BF0-B572-40B4-BD06-A7E310791FB3")

class DKSlideShowSettings : public zav::KDTDAtom, public DlAtomDataImpl<IKAtomData>, public ISlideShowSettings {
    Z_MAP_BEGIN(DKSlideShowSettings)
    Z_ITEM(IKAtomData)
    Z_ITEM(ISlideShowSettings)
    Z_MAP_END
public:
    DKSlideShowSettings();

    HRESULT GetNamedSlideShows(INamedSlideShows **out) override;
    HRESULT CreateNamedSlideShows(INamedSlideShows **out) override;
    // Manual advance has no bit of its own: it is the absence of Timed.
    HRESULT GetAdvanceMode(int *out) override { return answer(out, flag(Timed) ? AdvanceOnTime : AdvanceManually); }
    HRESULT SetAdvanceMode(int mode) override;
    HRESULT GetStartSlide(int *out) override { return answer(out, intProperty(StartSlide)); }
    HRESULT SetStartSlide(int slide) override { return setIntProperty(StartSlide, slide); }
    HRESULT GetEndSlide(int *out) override { return answer(out, intProperty(EndSlide)); }
    HRESULT SetEndSlide(int slide) override { return setIntProperty(EndSlide, slide); }
    HRESULT GetLoopUntilStopped(int *out) override { return answer(out, flag(Loop)); }
    HRESULT SetLoopUntilStopped(int on) override { return SetFlag(Loop, on); }
    HRESULT GetShowScrollbar(int *out) override { return answer(out, flag(Scrollbar)); }
    HRESULT SetShowScrollbar(int on) override { return SetFlag(Scrollbar, on); }
    // ShowBySpeaker is what remains when neither bit is set. The bits must come in the same order
    // as in SetShowType, or window and kiosk trade places.
    HRESULT GetShowType(int *out) override { return answer(out, choice(Window, Kiosk)); }
    HRESULT SetShowType(int type) override { return setChoice(Window, Kiosk, type); }
    HRESULT GetShowWithAnimation(int *out) override { return answer(out, flag(Animation)); }
    HRESULT SetShowWithAnimation(int on) override { return SetFlag(Animation, on); }
    HRESULT GetShowWithoutNarration(int *out) override { return answer(out, flag(NoNarration)); }
    HRESULT SetShowWithoutNarration(int on) override { return SetFlag(NoNarration, on); }
    HRESULT GetOptionBit10(int *out) override { return answer(out, flag(Option10)); }
    HRESULT SetOptionBit10(int on) override { return SetFlag(Option10, on); }
    HRESULT GetSlideShowName(const WCHAR **out) override;
    HRESULT SetSlideShowName(const WCHAR *name) override { return setTextProperty(ShowName, name); }
    HRESULT GetRangeType(int *out) override { return answer(out, choice(RangeOfSlides, NamedShow)); }
    HRESULT SetRangeType(int type) override { return setChoice(RangeOfSlides, NamedShow, type); }
    HRESULT GetOptionBit9(int *out) override { return answer(out, flag(Option9)); }
    HRESULT SetOptionBit9(int on) override { return SetFlag(Option9, on); }
    HRESULT GetPointerColor(drawing::Color *out) override { return getColor(PointerColor, out); }
    HRESULT SetPointerColor(const drawing::Color &color) override { return setColor(PointerColor, color); }
    HRESULT GetSecondColor(drawing::Color *out) override { return getColor(SecondColor, out); }
    HRESULT SetSecondColor(const drawing::Color &color) override { return setColor(SecondColor, color); }
    HRESULT GetRestartTime(int *out) override { return answer(out, intProperty(RestartTime)); }
    HRESULT SetRestartTime(int time) override { return setIntProperty(RestartTime, time); }
    HRESULT GetFlags(int *out) override { return answer(out, intProperty(Flags)); }
    HRESULT SetFlag(int mask, int on) override;
    void reset() override;

private:
    // Indexes into the record. SlideShowDefaults::entries has to list the same properties in the
    // same order.
    enum Property { Flags, RestartTime, StartSlide, EndSlide, ShowName, NamedShows, PointerColor, SecondColor };
    // One bit each, combined in the Flags property. A new flag needs a bit that no other uses, and
    // a place in Default if it starts switched on.
    enum Flag {
        Timed = 0x1,
        Animation = 0x2,
        RangeOfSlides = 0x4,
        NamedShow = 0x8,
        Window = 0x10,
        Kiosk = 0x20,
        NoNarration = 0x40,
        Loop = 0x80,
        Scrollbar = 0x100,
        Option9 = 0x200,
        Option10 = 0x400,
        // Comes to 0x703. With the bits of both pairs clear, a new show is run by the speaker and
        // covers all slides.
        Default = Timed | Animation | Scrollbar | Option9 | Option10
    };
    // The schema needs Default, which is private.
    friend struct SlideShowDefaults;

    // Lets the getters be single expressions. The pointer isn't checked, so it must not be null.
    static HRESULT answer(int *out, int value)
    {
        *out = value;
        return S_OK;
    }
    // Brings any bit down to 1 or 0, so that Option10 reads as 1 and not as 1024. A mask of
    // several bits gives 1 if at least one is set.
    int flag(int mask) const { return intProperty(Flags) & mask ? 1 : 0; }
    /// 2 for the second of three choices, 3 for the third, else 1.
    int choice(int second, int third) const { return flag(second) ? 2 : flag(third) ? 3 : 1; }
    // The counterpart of choice: 1 clears both bits, and values outside 1 to 3 are ignored with
    // S_OK.
    HRESULT setChoice(int second, int third, int value);
    // Only for PointerColor and SecondColor, because the property is read as a fill.
    HRESULT getColor(int property, drawing::Color *out) const;
    HRESULT setColor(int property, const drawing::Color &color);
};
