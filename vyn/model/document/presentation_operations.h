#pragma once
#include "core/base/unknown.h"

#include <QStringList>
#include <vector>

class VynDocumentLayer;
struct ICommentAuthors; // vyn/model/records/comment_authors.h
struct IDesigns;
struct IHandoutMaster; // vyn/model/slides/handout_master.h
struct IKActionSettingsImpl; // vyn/model/records/action_settings.h
struct IKClientAnchor;
struct IKDataLayer;
struct IKDocumentProperties;
struct IKDrawingDataMgr; // core/drawing/data_mgr.h
struct IKFontTable; // core/text/font_table.h
struct IKHyperlinkMgr; // vyn/model/records/hyperlinks.h
struct IKMruColors; // core/drawing/mru_colors.h
struct IKPicBulletMgr; // core/text/text_frame.h
struct IKTags;
struct IKTextFilter; // vyn/model/text/slide_text_filter.h
struct IKTextInShapeStyles; // core/text/text_styles.h
struct INormalView;
struct INotesMaster; // vyn/model/slides/notes_master.h
struct IPageSetup;
struct IPrintOption; // vyn/model/records/print_options.h
struct ISections; // vyn/model/records/sections.h
struct ISlideBase;
struct ISlideShowSettings; // vyn/model/records/slide_show_settings.h
struct ISlides;
struct ITheme; // core/drawing/theme.h
struct IViewBase; // vyn/model/slides/view_layers.h

namespace zav {
class KDTDAtom;
}

/// The document behind a presentation: its masters, views, records and settings.
///
/// Getters with an out-parameter give a reference and fail when there is nothing; E_INVALIDARG for a null one. Plain
/// getters borrow. "guarded": E_ACCESSDENIED while the document may not be changed. Values without a meaning of their
/// own here are kept for their users and, in a record, for the file.
struct IPresentation : IUnknown {
    virtual ISlides *slides() = 0;
    virtual HRESULT getSlides(ISlides **out) = 0;
    virtual IDesigns *designs() = 0;
    virtual HRESULT getDesigns(IDesigns **out) = 0;

    virtual IHandoutMaster *handoutMaster() = 0;
    virtual HRESULT getHandoutMaster(IHandoutMaster **out) = 0;
    /// Once for each document; guarded.
    virtual HRESULT createHandoutMaster(IHandoutMaster **out, int defaultTheme) = 0;
    virtual INotesMaster *notesMaster() = 0;
    virtual HRESULT getNotesMaster(INotesMaster **out) = 0;
    virtual HRESULT createNotesMaster(INotesMaster **out, int defaultTheme) = 0;
    virtual HRESULT newDefaultNotesMaster(INotesMaster **out) = 0;
    virtual HRESULT newDefaultHandoutMaster(IHandoutMaster **out) = 0;

    virtual IPageSetup *pageSetup() = 0;
    virtual HRESULT getPageSetup(IPageSetup **out) = 0;
    /// Made on first call.
    virtual HRESULT getPrintOptions(IPrintOption **out) = 0;
    /// Called by the owner before he lets go.
    virtual HRESULT terminate() = 0;

    virtual HRESULT getSlideShowSettings(ISlideShowSettings **out) = 0;
    virtual HRESULT createSlideShowSettings(ISlideShowSettings **out) = 0;
    /// Recently used colours.
    virtual HRESULT getMruColors(IKMruColors **out) = 0;
    virtual HRESULT createMruColors(IKMruColors **out) = 0;

    /// Twips.
    virtual HRESULT getGridDistance(float *out) = 0;
    virtual HRESULT setGridDistance(float distance) = 0; ///< guarded
    virtual HRESULT getDrawingDataManager(IKDrawingDataMgr **out) = 0;
    /// Gives the look of new shapes its defaults.
    virtual HRESULT setDrawingDataManager(IKDrawingDataMgr *manager) = 0;
    /// Between shapes and rectangles of slides, masters and layouts.
    virtual HRESULT getSlideAnchor(IKClientAnchor **out) = 0;
    virtual HRESULT getNotesAnchor(IKClientAnchor **out) = 0;

    virtual int headerFooterOnTitleSlide() = 0;
    virtual HRESULT setHeaderFooterOnTitleSlide(int show) = 0;
    virtual HRESULT getFontTable(IKFontTable **out) = 0;
    virtual HRESULT getPictureBullets(IKPicBulletMgr **out) = 0;
    virtual int getDefaultLanguage() = 0;
    virtual HRESULT setDefaultLanguage(int language) = 0;
    virtual int getEastAsianLanguage() = 0;
    virtual HRESULT setEastAsianLanguage(int language) = 0;
    /// The filter that knows the fields of slide text.
    virtual HRESULT getTextFilter(IKTextFilter **out) = 0;
    virtual HRESULT createDefaultTextStyles(IKTextInShapeStyles **out, int kind) = 0;
    virtual HRESULT getDefaultTextStyles(IKTextInShapeStyles **out) = 0;
    /// Characters that may not begin or end a line; null when not set.
    virtual const WCHAR *getNoBreakBefore() = 0;
    virtual HRESULT setNoBreakBefore(const WCHAR *characters) = 0;
    virtual const WCHAR *getNoBreakAfter() = 0;
    virtual HRESULT setNoBreakAfter(const WCHAR *characters) = 0;

    /// Handed to the sinks of slides and designs; without one they hear nothing.
    virtual HRESULT setDocumentEventHost(IUnknown *host) = 0;
    virtual HRESULT createActionSettings(IKActionSettingsImpl **out) = 0;
    /// IKDocumentPasswords.
    virtual HRESULT getCryptDocument(IUnknown **out) = 0;
    /// What the document says about itself, by DocumentPropertiesKind; borrowed.
    virtual IKDocumentProperties *documentProperties(int kind) = 0;
    virtual HRESULT setDocumentPart17(IUnknown *part) = 0; ///< guarded

    /// The macro project's storage.
    virtual int hasVbaProject() = 0;
    virtual HRESULT setVBAStorage(IUnknown *storage) = 0; ///< guarded
    virtual HRESULT getVBAStorage(IUnknown **out) = 0;
    virtual HRESULT hyperlinkManager(IKHyperlinkMgr **out) = 0;

    virtual HRESULT getModelChangedFlag(int *out) = 0;
    virtual HRESULT setModelChangedFlag(int value) = 0; ///< guarded
    virtual HRESULT getDefaultTableStyle(int *out) = 0;
    virtual HRESULT setDefaultTableStyle(int index) = 0; ///< guarded
    /// Of the root record: 5, 14, 15 guarded; 7, 10, 12, 13 not.
    virtual int getDataValue(int number) = 0;
    virtual HRESULT setDataValue(int number, int value) = 0;
    /// Bits 0, 3, 4, 6 and 7 of the root record's flags.
    virtual int getDataFlag(int bit) = 0;
    virtual HRESULT setDataFlag(int bit, int on) = 0;
    virtual float getValue9Thousandths() = 0;
    virtual HRESULT setValue9Thousandths(float value) = 0;
    virtual const WCHAR *getDataText11() = 0;
    virtual HRESULT setDataText11(const WCHAR *text) = 0;

    /// While the document is being built, slides may take other numbers, and no change is announced or recorded. Nests.
    virtual HRESULT beginUpdateScope() = 0;
    virtual HRESULT endUpdateScope() = 0;
    virtual int isInUpdateScope() = 0;

    /// Two collections of guide lines.
    virtual HRESULT setGuideLines(int which, IUnknown *guides) = 0;
    virtual HRESULT getGuideLines(int which, IUnknown **out) = 0;

    virtual HRESULT getCommentAuthors(ICommentAuthors **out) = 0;
    /// A new, empty theme.
    virtual HRESULT createTheme(ITheme **out) = 0;
    /// Never fails: the sections, or an empty list while they are switched off.
    virtual HRESULT getSections(ISections **out) = 0;
    virtual int sectionsEnabled() = 0;
    virtual HRESULT setSectionsEnabled(int enabled) = 0;

    // Views, each made on first call.
    virtual HRESULT getSorterView(IViewBase **out) = 0;
    virtual IViewBase *sorterView() = 0;
    virtual HRESULT getOutlineView(IViewBase **out) = 0;
    virtual IViewBase *outlineView() = 0;
    virtual HRESULT getNotesView(IViewBase **out) = 0;
    virtual IViewBase *notesView() = 0;
    virtual HRESULT getSlideView(IViewBase **out) = 0;
    virtual IViewBase *slideView() = 0;
    virtual HRESULT getNotesTextView(IViewBase **out) = 0;
    virtual IViewBase *notesTextView() = 0;
    virtual HRESULT getNormalView(INormalView **out) = 0;

    virtual VynDocumentLayer *documentLayer() = 0;
    virtual HRESULT removeSlideLayer(ISlideBase *slide) = 0;
    virtual IKDataLayer *getDataLayer() = 0;

    virtual HRESULT appendNumber(int number) = 0;
    virtual std::vector<int> &appendedNumbers() = 0;
    /// Files made while loading, to be deleted with the document.
    virtual QStringList &tempFiles() = 0;
    virtual HRESULT appendTempFile(const QString &path) = 0;

    virtual HRESULT createTextInShapeStyles(IKTextInShapeStyles **out) = 0;

    /// Embedding of fonts, and of their used characters only. Not saved as such.
    virtual int embedFonts() = 0;
    virtual HRESULT setEmbedFonts(int embed) = 0;
    virtual int embedUsedCharactersOnly() = 0;
    virtual HRESULT setEmbedUsedCharactersOnly(int only) = 0;
    /// Kept while the document is open: A, B, E and F of the callers; F refuses 0.
    virtual int getStoredValue(char name) = 0;
    virtual HRESULT setStoredValue(char name, int value) = 0;
    /// 1 to 4.
    virtual int getStoredFlag(int number) = 0;
    virtual HRESULT setStoredFlag(int number, int value) = 0;

    /// guarded
    virtual HRESULT setTags(IKTags *tags) = 0;
    virtual HRESULT getTags(IKTags **out, int create) = 0;
    virtual HRESULT setAttachedObject(IUnknown *object) = 0;
    virtual IUnknown *attachedObject() = 0;
    /// How equations look; kept for the mathematics library.
    virtual HRESULT getMathSettings(IUnknown **out) = 0;
    virtual HRESULT setMathSettings(IUnknown *settings) = 0;
    /// What is saved of the presentation; its raw parts keep what a file holds and no model knows.
    virtual zav::KDTDAtom *getRecord() = 0;
};
Z_IID(IPresentation, "4BF7194C-A568-4A87-9D8F-1B6AA57E52BE")
