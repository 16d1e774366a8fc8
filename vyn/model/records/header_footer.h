#pragma once
#include "core/base/types.h"
#include "core/base/unknown.h"
#include "vyn/model/shapes/placeholder.h"

struct ISlideBase;

/// Date, slide number, header and footer of a slide or master: what is shown, and what it says.
///
/// A slide shows what it has a placeholder for. A master or layout keeps its choice in its record, and hands each
/// change on to everything that follows it. Texts and formats that a page lacks are answered by what it follows.
/// Answers E_FAIL when the page has no placeholder for what is to be set.
struct IHeaderFooter : IUnknown {
    /// The number of a date's format, from 0.
    virtual HRESULT SetFormatId(int format) = 0;
    virtual int GetFormatId() = 0;
    virtual HRESULT SetDateFlag(BOOL show) = 0;
    virtual BOOL GetDateFlag() = 0;
    /// The date is today's. It is so as long as the placeholder holds a field: see SetFormatId and SetUserDate.
    virtual BOOL GetTodayDateFlag() = 0;
    virtual HRESULT SetSlideNumberFlag(BOOL show) = 0;
    virtual BOOL GetSlideNumberFlag() = 0;
    virtual HRESULT SetHeaderFlag(BOOL show) = 0;
    virtual BOOL GetHeaderFlag() = 0;
    virtual HRESULT SetFooterFlag(BOOL show) = 0;
    virtual BOOL GetFooterFlag() = 0;
    /// S_FALSE when the placeholder says so already; so in the two others.
    virtual HRESULT SetUserDate(const WCHAR *text) = 0;
    virtual HRESULT GetUserDate(BSTR *out) = 0;
    virtual HRESULT SetHeader(const WCHAR *text) = 0;
    virtual HRESULT GetHeader(BSTR *out) = 0;
    virtual HRESULT SetFooter(const WCHAR *text) = 0;
    virtual HRESULT GetFooter(BSTR *out) = 0;
    /// Of the whole document.
    virtual HRESULT SetShowOnTitle(BOOL show) = 0;
    virtual BOOL GetShowOnTitle() = 0;
    virtual int GetDateLanguage() = 0;
    virtual HRESULT SetDateLanguage(int language) = 0;
};
Z_IID(IHeaderFooter, "17B4EFBB-8B9F-4A29-B491-CD1997F33620")

bool isShown(IHeaderFooter *settings, PlaceholderType type);

/// Dates and footers of slides get the text that is set. Numbers have none to set: they say what that of the master does, as "Page 3".
void alignSlideNumbers(ISlideBase *master);

/// With one reference for the caller.
IHeaderFooter *createHeaderFooter(ISlideBase *slide);
