#pragma once
#include "core/base/com_object.h"
#include "core/base/ptr.h"

#include <QString>
#include <vector>

/// Slides from one number to another, as somebody typed them: they may lie in any order.
struct IPrintRange : IUnknown {
    virtual HRESULT getStart(int *out) = 0;
    virtual HRESULT getEnd(int *out) = 0;
    virtual HRESULT setStart(int number) = 0;
    virtual HRESULT setEnd(int number) = 0;
};
Z_IID(IPrintRange, "1B8407A9-25FD-429D-A103-4E78BA644E96")

struct IPrintRanges : IUnknown {
    virtual HRESULT getCount(int *out) = 0;
    virtual HRESULT getItem(int index, IPrintRange **out) = 0;
    /// out may be null.
    virtual HRESULT add(int start, int end, IPrintRange **out) = 0;
    virtual HRESULT clear() = 0;
    /// E_INVALIDARG for one that isn't there, or not any more.
    virtual HRESULT remove(IPrintRange *range) = 0;
};
Z_IID(IPrintRanges, "E9F4E439-0C3D-4B01-A1C0-EFE48E01DEF0")

/// How a presentation is printed.
///
/// While a file is read, the settings that it brings are kept apart from those that the user chose before: readers see
/// the file's, writers set both. See endDocumentCopyMode.
struct IPrintOption : IUnknown {
    enum OutputType : int {
        PrintSlides = 1, PrintHandouts2 = 2, PrintHandouts3 = 3, PrintHandouts6 = 4, PrintNotes = 5, PrintOutline = 6,
        LastOutputType = 11
    };
    enum StoredValue : int {
        Copies, HandoutOrder, Collate, ExtraOption1, ExtraOption2, ExtraOption3, ResizeToPaper, PaperSource, StoredValues
    };
    enum HandoutOrders : int { ColumnsFirst = 1, RowsFirst = 2 };
    enum RangeType : int { PrintAll = 1, PrintSelection = 2, PrintCurrent = 3, PrintSlideRange = 4, PrintNamedShow = 5 };

    /// 1 to 3; others change nothing.
    virtual HRESULT getPrintColorType(int *out) = 0;
    virtual HRESULT setPrintColorType(int type) = 0;
    /// The system's printer until one is chosen.
    virtual HRESULT getActivePrinter(BSTR *out) = 0;
    virtual HRESULT setActivePrinter(const WCHAR *name) = 0;
    virtual HRESULT getRangeType(int *out) = 0;
    virtual HRESULT setRangeType(int type) = 0;
    virtual HRESULT getPrintRanges(IPrintRanges **out) = 0;
    /// S_FALSE for an unknown type.
    virtual HRESULT getOutputType(int *out) = 0;
    virtual HRESULT setOutputType(int type) = 0;
    /// The output type as a word, such as "notes".
    virtual HRESULT getPrintWhat(const WCHAR **out) = 0;
    virtual HRESULT setPrintWhat(const WCHAR *keyword) = 0;
    /// The word alone; the output type stays.
    virtual HRESULT setPrintWhatKeyword(const WCHAR *keyword) = 0;
    /// The type, and the word that goes with it.
    virtual HRESULT setOutputTypeAndKeyword(int type) = 0;
    virtual HRESULT getFitToPage(int *out) = 0;
    virtual HRESULT setFitToPage(int on) = 0;
    virtual HRESULT getPrintHidden(int *out) = 0;
    virtual HRESULT setPrintHidden(int on) = 0;
    virtual HRESULT getFrameSlides(int *out) = 0;
    virtual HRESULT setFrameSlides(int on) = 0;
    /// The show that PrintNamedShow prints. Scripts set it through the word of the output type, too.
    virtual HRESULT getCustomShowName(const WCHAR **out) = 0;
    virtual HRESULT setCustomShowName(const WCHAR *name) = 0;
    virtual int getStoredValue(StoredValue value) = 0;
    virtual HRESULT setStoredValue(StoredValue value, int number) = 0;
    /// Both sides, though the printer can't: the user turns the paper.
    virtual bool getManualDuplex() = 0;
    virtual void setManualDuplex(bool on) = 0;
    /// Not while the settings of a file are shown.
    virtual HRESULT getExtraFlag(int *out) = 0;
    virtual HRESULT setExtraFlag(int on) = 0;

    virtual HRESULT getDocumentCopyMode(int *out) = 0;
    virtual HRESULT setDocumentCopyMode(BOOL on) = 0;
    /// The file's settings become the current ones, unless those are to be kept.
    virtual HRESULT endDocumentCopyMode() = 0;
    virtual HRESULT getKeepCurrent(int *out) = 0;
    virtual HRESULT setKeepCurrent(BOOL on) = 0;
    /// They came with a file, or somebody chose them: they go into the next file.
    virtual bool isWorthKeeping() = 0;
};
Z_IID(IPrintOption, "96461FEE-C63C-45C3-A572-06FF11384E01")

class KPrintRanges : public IPrintRanges {
    Z_MAP_BEGIN(KPrintRanges)
    Z_ITEM(IPrintRanges)
    Z_MAP_END
public:
    HRESULT getCount(int *out) override;
    HRESULT getItem(int index, IPrintRange **out) override;
    HRESULT add(int start, int end, IPrintRange **out) override;
    HRESULT clear() override;
    HRESULT remove(IPrintRange *range) override;

protected:
    ~KPrintRanges() = default;

private:
    std::vector<zbase::tv_stdptr<IPrintRange>> m_ranges;
};

class KPrintOption : public IPrintOption {
    Z_MAP_BEGIN(KPrintOption)
    Z_ITEM(IPrintOption)
    Z_MAP_END
public:
    KPrintOption();

    HRESULT getPrintColorType(int *out) override { return get(shown().colorType, out); }
    HRESULT setPrintColorType(int type) override;
    HRESULT getActivePrinter(BSTR *out) override;
    HRESULT setActivePrinter(const WCHAR *name) override;
    HRESULT getRangeType(int *out) override { return get(m_rangeType, out); }
    HRESULT setRangeType(int type) override;
    HRESULT getPrintRanges(IPrintRanges **out) override;
    HRESULT getOutputType(int *out) override { return get(shown().outputType, out); }
    HRESULT setOutputType(int type) override;
    HRESULT getPrintWhat(const WCHAR **out) override;
    HRESULT setPrintWhat(const WCHAR *keyword) override;
    HRESULT setPrintWhatKeyword(const WCHAR *keyword) override;
    HRESULT setOutputTypeAndKeyword(int type) override;
    HRESULT getFitToPage(int *out) override { return get(shown().fitToPage, out); }
    HRESULT setFitToPage(int on) override { return set(&Values::fitToPage, on != 0); }
    HRESULT getPrintHidden(int *out) override { return get(shown().printHidden, out); }
    HRESULT setPrintHidden(int on) override { return set(&Values::printHidden, on != 0); }
    HRESULT getFrameSlides(int *out) override { return get(shown().frameSlides, out); }
    HRESULT setFrameSlides(int on) override { return set(&Values::frameSlides, on != 0); }
    HRESULT getCustomShowName(const WCHAR **out) override;
    HRESULT setCustomShowName(const WCHAR *name) override;
    int getStoredValue(StoredValue value) override;
    HRESULT setStoredValue(StoredValue value, int number) override;
    bool getManualDuplex() override { return m_manualDuplex; }
    void setManualDuplex(bool on) override { m_manualDuplex = on; }
    HRESULT getExtraFlag(int *out) override;
    HRESULT setExtraFlag(int on) override;
    HRESULT getDocumentCopyMode(int *out) override { return get(m_documentCopyMode, out); }
    HRESULT setDocumentCopyMode(BOOL on) override;
    HRESULT endDocumentCopyMode() override;
    HRESULT getKeepCurrent(int *out) override { return get(m_keepCurrent, out); }
    HRESULT setKeepCurrent(BOOL on) override;
    bool isWorthKeeping() override;

protected:
    ~KPrintOption() = default;

private:
    struct Values {
        int outputType = PrintSlides, colorType = 1;
        int fitToPage = 0, printHidden = 0, frameSlides = 0, extraFlag = 0;
    };
    const Values &shown() const { return m_documentCopyMode ? m_document : m_current; }
    static HRESULT get(int value, int *out);
    HRESULT set(int Values::*member, int value);

    Values m_current, m_document;
    zbase::tv_stdptr<IPrintRanges> m_ranges;
    QString m_printer, m_printWhat = QStringLiteral("slides"), m_customShow;
    int m_rangeType = PrintAll;
    int m_stored[StoredValues] = { 1, RowsFirst, -1 };
    int m_documentCopyMode = 0, m_keepCurrent = 1;
    bool m_fromFile = false, m_manualDuplex = false;
};
