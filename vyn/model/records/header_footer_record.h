#pragma once
#include "core/store/atom.h"

/// Which header and footer elements a master or layout shows.
class DKHeaderFooter : public zav::KDTDAtom, public DlAtomDataImpl<IKAtomData> {
public:
    enum Flag {
        Date = 0x1,
        TodayDate = 0x2, ///< the date is today's
        FixedDate = 0x4, ///< the opposite of TodayDate
        SlideNumber = 0x8,
        Header = 0x10,
        Footer = 0x20
    };

    DKHeaderFooter();

    // Each answers 0 or the flag's own value.
    int GetDateFlag() const { return dl_GetFlags() & Date; }
    int GetTodayDateFlag() const { return dl_GetFlags() & TodayDate; }
    int GetSlideNumberFlag() const { return dl_GetFlags() & SlideNumber; }
    int GetHeaderFlag() const { return dl_GetFlags() & Header; }
    int GetFooterFlag() const { return dl_GetFlags() & Footer; }

    HRESULT SetDateFlag(int on) { return setFlag(Date, on); }
    HRESULT SetSlideNumberFlag(int on) { return setFlag(SlideNumber, on); }
    HRESULT SetHeaderFlag(int on) { return setFlag(Header, on); }
    HRESULT SetFooterFlag(int on) { return setFlag(Footer, on); }

    uint16_t dl_GetFlags() const { return static_cast<uint16_t>(intProperty(0)); }
    HRESULT dl_SetFlags(uint16_t flags) { return setIntProperty(0, flags); }

private:
    HRESULT setFlag(int flag, int on);
};
