#pragma once
#include "core/store/atom.h"

struct IKExObjAtom;
struct IKHyperlink;

/// What a click does, by the numbers of scripts and files.
enum ShowAction : int {
    NoAction = 0,
    NextSlide = 1,
    PreviousSlide,
    FirstSlide,
    LastSlide,
    LastSlideViewed,
    EndShow,
    OpenLink,
    RunMacro,
    RunProgram,
    CustomShow,
    RunVerb,
    PlayMedium
};

/// The kinds of links that old files tell apart.
enum LinkKind : int { ToFirstSlide = 6, ToSlide = 7, ToWeb = 8, ToPresentation = 9, ToFile = 10, NoLinkKind = 255 };

/// What happens when somebody clicks a shape in the show, or moves the mouse over it. Texts are the record's own
/// characters; null when not set.
struct IKActionSettingImpl : IUnknown {
    /// A ShowAction; -1: none yet.
    virtual int GetAction() = 0;
    /// It is of whoever chooses it.
    virtual HRESULT SetAction(int action) = 0;
    virtual const WCHAR *GetActionVerb() = 0;
    virtual HRESULT SetActionVerb(const WCHAR *verb) = 0;
    virtual int GetAnimateAction() = 0;
    virtual HRESULT SetAnimateAction(int on) = 0;
    virtual HRESULT GetHyperlink(IKHyperlink **out) = 0;
    virtual HRESULT SetHyperlink(IKHyperlink *link) = 0;
    /// A LinkKind.
    virtual int GetOption5() = 0;
    virtual HRESULT SetOption5(int value) = 0;
    /// Program or macro to run.
    virtual const WCHAR *GetRun() = 0;
    virtual HRESULT SetRun(const WCHAR *run) = 0;
    virtual int GetShowAndReturn() = 0;
    virtual HRESULT SetShowAndReturn(int on) = 0;
    virtual const WCHAR *GetSlideShowName() = 0;
    virtual HRESULT SetSlideShowName(const WCHAR *name) = 0;
    /// Stopping the sound before takes this one's own sound away.
    virtual int GetStopSound() = 0;
    virtual HRESULT SetStopSound(int on) = 0;
    virtual HRESULT GetSound(IKExObjAtom **out) = 0;
    virtual HRESULT SetSound(IKExObjAtom *sound) = 0;
    /// It came with a slide or shape of others, and ends with the words or the picture that it stands on. Objects open and films play, whoever made them.
    virtual int GetOfGuest() = 0;
    virtual HRESULT SetOfGuest(int on) = 0;
    virtual int GetOption16() = 0;
    virtual HRESULT SetOption16(int on) = 0;
    virtual const WCHAR *GetText8() = 0;
    virtual HRESULT SetText8(const WCHAR *text) = 0;
    virtual const WCHAR *GetText9() = 0;
    virtual HRESULT SetText9(const WCHAR *text) = 0;
    virtual int GetFlags() = 0;
    virtual HRESULT SetFlags(int flags) = 0;
    /// A note of the session, not saved.
    virtual int GetMark() = 0;
    virtual HRESULT SetMark() = 0;
    /// What is not set here stays as it is there.
    virtual HRESULT CopyTo(IKActionSettingImpl *target) = 0;
};
Z_NAMED_IID(IKActionSettingImpl)

/// Both actions of one shape or text.
struct IKActionSettingsImpl : IUnknown {
    enum Kind : int { MouseClick = 1, MouseOver = 2 };

    virtual HRESULT GetItem(int kind, IKActionSettingImpl **out) = 0;
    virtual HRESULT Clone(IKActionSettingsImpl **out) = 0;
};
Z_IID(IKActionSettingsImpl, "289A220E-37FD-4FF8-951A-E93BC0B46CA7")

class DKActionSetting : public zav::KDTDAtom, public DlAtomDataImpl<IKAtomData>, public IKActionSettingImpl {
    Z_MAP_BEGIN(DKActionSetting)
    Z_ITEM(IKAtomData)
    Z_ITEM(IKActionSettingImpl)
    Z_MAP_END
public:
    DKActionSetting();

    int GetAction() override { return intProperty(Action); }
    HRESULT SetAction(int action) override;
    const WCHAR *GetActionVerb() override { return textProperty(Verb); }
    HRESULT SetActionVerb(const WCHAR *verb) override { return setText(Verb, verb); }
    int GetAnimateAction() override { return flag(Animate); }
    HRESULT SetAnimateAction(int on) override { return setFlag(Animate, on); }
    HRESULT GetHyperlink(IKHyperlink **out) override;
    HRESULT SetHyperlink(IKHyperlink *link) override;
    int GetOption5() override { return intProperty(Option5); }
    HRESULT SetOption5(int value) override { return setIntProperty(Option5, value); }
    const WCHAR *GetRun() override { return textProperty(Run); }
    HRESULT SetRun(const WCHAR *run) override { return setText(Run, run); }
    int GetShowAndReturn() override { return flag(ShowAndReturn); }
    HRESULT SetShowAndReturn(int on) override { return setFlag(ShowAndReturn, on); }
    const WCHAR *GetSlideShowName() override;
    HRESULT SetSlideShowName(const WCHAR *name) override;
    int GetStopSound() override { return flag(StopSound); }
    HRESULT SetStopSound(int on) override;
    HRESULT GetSound(IKExObjAtom **out) override;
    HRESULT SetSound(IKExObjAtom *sound) override;
    int GetOfGuest() override { return flag(OfGuest); }
    HRESULT SetOfGuest(int on) override { return setFlag(OfGuest, on && intProperty(Action) < RunVerb); }
    int GetOption16() override { return flag(Option16); }
    HRESULT SetOption16(int on) override { return setFlag(Option16, on); }
    const WCHAR *GetText8() override { return textProperty(Text8); }
    HRESULT SetText8(const WCHAR *text) override { return setText(Text8, text); }
    const WCHAR *GetText9() override { return textProperty(Text9); }
    HRESULT SetText9(const WCHAR *text) override { return setText(Text9, text); }
    int GetFlags() override { return intProperty(Flags); }
    HRESULT SetFlags(int flags) override { return setIntProperty(Flags, flags); }
    int GetMark() override { return m_mark; }
    HRESULT SetMark() override;
    HRESULT CopyTo(IKActionSettingImpl *target) override;

private:
    enum Property { Action, Verb, Flags, Hyperlink, Run, Option5, ShowName, Sound, Text8, Text9 };
    enum Flag { Animate = 1, StopSound = 2, ShowAndReturn = 4, OfGuest = 8, Option16 = 16 };

    /// The flag's own value, or 0.
    int flag(int mask) const { return intProperty(Flags) & mask; }
    HRESULT setFlag(int mask, int on);
    HRESULT setText(int property, const WCHAR *text);
    /// The link to a custom show: "slide,position,name". Null for other actions.
    IKHyperlink *showLink() const;

    int m_mark = 0;
};

class DKActionSettings : public zav::KDTDAtom, public DlAtomDataImpl<IKAtomData>, public IKActionSettingsImpl {
    Z_MAP_BEGIN(DKActionSettings)
    Z_ITEM(IKAtomData)
    Z_ITEM(IKActionSettingsImpl)
    Z_MAP_END
public:
    DKActionSettings();
    HRESULT initAtom();

    HRESULT GetItem(int kind, IKActionSettingImpl **out) override;
    HRESULT Clone(IKActionSettingsImpl **out) override;
};
