#pragma once
// Notification records with fields of their own. Pointers are borrowed for the call; fields marked "answer" are
// written by receivers.
#include "core/base/notify.h"

#include <QRect>
#include <QRectF>
#include <QString>

struct IKMainWindow;
struct IKView;
struct tagFILTERMEDIUM;

/// May the sender (a document, or a window with its documents) close? Stopping the record keeps it open.
struct zavQueryCloseNotify : zavNotify {
    zavQueryCloseNotify(IKCoreObject *sender, bool save) : zavNotify(NotifyQueryClose, sender), save(save) { }
    bool save; ///< ask for unsaved changes
    bool mayPrompt = true;
    void *closeSet = nullptr; ///< answer: what closes with it, a structure of the sender's
};

struct zavCloseNotify : zavNotify {
    zavCloseNotify(int code, IKCoreObject *sender) : zavNotify(code, sender) { }
    HRESULT result = S_OK; ///< answer: why a listener stopped it
};

struct zavDocDestroyNotify : zavNotify {
    zavDocDestroyNotify(IKCoreObject *sender, QString name)
        : zavNotify(NotifyDocumentDestroyed, sender), name(std::move(name)) { }
    QString name;
};

/// A request to open a document, and what came of it. Travels as the argument of NotifyBeforeOpen and NotifyAfterOpen.
struct zavOpenNotify {
    tagFILTERMEDIUM *source = nullptr;
    bool withWindow = true; ///< else the new document's windows stay hidden
    bool activate = true;
    IKMainWindow *targetWindow = nullptr; ///< where the document's windows should appear
    int documentNumber = 0; ///< 0: the next one
    ZVALUE creationValue = 0;
    HRESULT status = S_OK; ///< answer: S_FALSE when the file is open already
    bool registered = false; ///< answer
    bool keepWindowsHidden = false;
};

struct zavSaveNotify : zavNotify {
    zavSaveNotify(int code, IKCoreObject *sender, void *request, IUnknown *saver)
        : zavNotify(code, sender), request(request), saver(saver) { }
    void *request; ///< the parameters of the saving document
    IUnknown *saver; ///< saves a copy on demand
    HRESULT result = S_OK; ///< answer: SaveCancelled stops the save
};

/// The sender is replaced by the document in arg.
struct zavResetCoreDocNotify : zavNotify {
    zavResetCoreDocNotify(IKCoreObject *old, ZVALUE replacement)
        : zavNotify(NotifyDocumentReplaced, old, replacement) { }
};

struct ZavBackupNotify : zavNotify {
    ZavBackupNotify(IKCoreObject *sender, const WCHAR *path) : zavNotify(NotifyOpenedFromPath, sender), path(path) { }
    const WCHAR *path;
};

/// A picture (0) or a file (1) was inserted.
struct zavDataInsertedNotify : zavNotify {
    zavDataInsertedNotify(IKCoreObject *sender, int kind, QString path)
        : zavNotify(NotifyDataInserted, sender), kind(kind), path(std::move(path)) { }
    int kind;
    QString path;
};

/// The receiver maps the point in place, device pixels of view and screen.
struct zavmapGlobalTransferNotify : zavNotify {
    enum Direction { ViewToScreen = 0, ScreenToView = 1 };
    zavmapGlobalTransferNotify(IKCoreObject *view, int32_t *x, int32_t *y, Direction direction)
        : zavNotify(NotifyMapPoint, view), x(x), y(y), direction(direction) { }
    int32_t *x, *y;
    Direction direction;
};

/// Zeros: the whole view.
struct zavInvalidateNotify : zavNotify {
    zavInvalidateNotify(int code, IKCoreObject *view, const RECT &rect = {}) : zavNotify(code, view), rect(rect) { }
    RECT rect;
};

struct zavDeviceLostNotify : zavNotify {
    explicit zavDeviceLostNotify(IKCoreObject *view) : zavNotify(NotifyDeviceLost, view) { }
};

struct zavQueryQuitNotify : zavNotify {
    explicit zavQueryQuitNotify(IKCoreObject *application) : zavNotify(NotifyQueryQuit, application) { }
    bool save = true, mayPrompt = true;
};

struct zavGetHWndNotify : zavNotify {
    explicit zavGetHWndNotify(IKCoreObject *window) : zavNotify(NotifyGetHWnd, window) { }
    HWND window = 0; ///< answer
};

struct ZavLoadCef : zavNotify {
    explicit ZavLoadCef(IKCoreObject *window) : zavNotify(NotifyLoadWebView, window) { }
    bool loaded = false; ///< answer
};

struct zavCustomTaskPaneExNotify : zavNotify {
    zavCustomTaskPaneExNotify(IKCoreObject *application, ZVALUE id, QString title)
        : zavNotify(NotifyCustomTaskPane, application), id(id), title(std::move(title)) { }
    ZVALUE id;
    QString title;
    IUnknown *pane = nullptr; ///< answer: borrowed
};

struct zavDocumentAfterPrintNotify : zavNotify {
    zavDocumentAfterPrintNotify(IKCoreObject *sender, void *range, IUnknown *presentation)
        : zavNotify(NotifyAfterPrint, sender), range(range), presentation(presentation) { }
    void *range;
    IUnknown *presentation;
};

struct zavBackupParamChangeNotify : zavNotify {
    zavBackupParamChangeNotify(IKCoreObject *application, int force, int automatic)
        : zavNotify(NotifyBackupSettings, application), force(force), automatic(automatic) { }
    int force, automatic;
};

struct zavGetViewZoomPointNotify : zavNotify {
    explicit zavGetViewZoomPointNotify(IKCoreObject *view) : zavNotify(NotifyZoomPoint, view) { }
    POINT point; ///< answer: the point that stays in place, device pixels of the view
    bool answered = false;
};

/// May a file of a protected folder be opened?
struct zavSecretFolderStateNotify : zavNotify {
    zavSecretFolderStateNotify(IKCoreObject *application, QString owner, QString name)
        : zavNotify(NotifySecretFolderState, application), owner(std::move(owner)), name(std::move(name)) { }
    bool refused = true; ///< answer: a receiver that allows it clears this
    QString text, owner, name;
};

struct zavSecretFolderEncrypFileNotify : zavNotify {
    zavSecretFolderEncrypFileNotify(IKCoreObject *application, QString path)
        : zavNotify(NotifySecretFolderEncrypt, application), path(std::move(path)) { }
    QString path;
};

struct zavNoLandDocSaveNotify : zavNotify {
    zavNoLandDocSaveNotify(IKCoreObject *sender, void *request)
        : zavNotify(NotifySavePolicy, sender), request(request) { }
    HRESULT result = S_OK; ///< answer
    void *request;
};

struct zavVynGetActiveNotify : zavNotify {
    explicit zavVynGetActiveNotify(IKCoreObject *sender) : zavNotify(NotifyGetActive, sender) { }
    int answer = 0; ///< answer: 1 busy (application) or active (window)
};

struct zavVynNotify : zavNotify {
    zavVynNotify(int code, IKCoreObject *sender, int value) : zavNotify(code, sender), value(value) { }
    int value;
};

struct zavTaskPaneFormatContentSelectNotify : zavNotify {
    explicit zavTaskPaneFormatContentSelectNotify(IKCoreObject *pane) : zavNotify(NotifyFormatPaneSelect, pane) { }
    int tab = 1, group = 1, first = 0, second = 0;
};

struct zavMainWindowNotify : zavNotify {
    zavMainWindowNotify(int code, IKCoreObject *window, int value = 0, QString text = {})
        : zavNotify(code, window), value(value), text(std::move(text)) { }
    int value; ///< what the window works on; 1 when a caption is given
    QString text;
    bool flag = false;
};

struct zavAdvApiEventNotify : zavNotify {
    using zavNotify::zavNotify;
    ZVALUE argumentA = 0, argumentB = 0, argumentC = 0;
    VARIANT_BOOL allowed = VARIANT_TRUE, handled = VARIANT_FALSE; ///< answers
    int value = -1; ///< answer
};

struct ZavPasteNotify : zavNotify {
    ZavPasteNotify(int code, IKCoreObject *presentation, bool sourceFormat = false)
        : zavNotify(code, presentation), sourceFormat(sourceFormat) { }
    bool sourceFormat; ///< after the paste: slides kept the look of their source
    bool wereDragged = false; ///< the clipboard doesn't hold them
};

struct zavSmartdocNotify : zavNotify {
    explicit zavSmartdocNotify(IKCoreObject *sender) : zavNotify(NotifySmartDocument, sender) { }
    IUnknown *answer = nullptr; ///< answer: with a reference for the sender
};

struct zavMediaBarNotify : zavNotify {
    zavMediaBarNotify(int code, IKCoreObject *window, void *argument = nullptr)
        : zavNotify(code, window), argument(argument) { }
    bool handled = false; ///< answer
    void *argument;
};

struct zavPlayerMediaBarNotify : zavNotify {
    using zavNotify::zavNotify;
    IKView *view = nullptr;
    QRectF rect; ///< of the medium, on the screen
    void *control = nullptr;
    bool hideNow = false;
    int medium = 0;
};

struct zavCustomSecurityNotify : zavNotify {
    zavCustomSecurityNotify(int code, IKCoreObject *sender, IUnknown *document, tagFILTERMEDIUM *medium)
        : zavNotify(code, sender), document(document), medium(medium) { }
    IUnknown *document;
    tagFILTERMEDIUM *medium, *temporary = nullptr;
    ZVALUE result = 0; ///< answer: other than 0 when somebody knows such documents
};

struct zavCommandStateNotify : zavNotify {
    zavCommandStateNotify(IKCoreObject *window, QString command, QString other)
        : zavNotify(NotifyCommandState, window), command(std::move(command)), other(std::move(other)) { }
    QString command, other;
    bool enabled = true; ///< answer
};

/// Brackets copy, cut and paste; stopping the first one forbids the operation.
struct zavDocCopyNotify : zavNotify {
    enum Operation { Paste = 0, Copy = 1, Cut = 2 };
    zavDocCopyNotify(IKCoreObject *document, Operation operation, bool before)
        : zavNotify(operation == Paste ? NotifyPaste : NotifyCopy, document), operation(operation), before(before) { }
    Operation operation;
    bool before;
};

// ---- Slide shows; the sender is the show window ----

struct zavSlideShowWindowNotify : zavNotify {
    using zavNotify::zavNotify;
};
struct zavVynSldShowWinExitNotify : zavSlideShowWindowNotify {
    zavVynSldShowWinExitNotify(IKCoreObject *window, ZVALUE presentation)
        : zavSlideShowWindowNotify(NotifyShowExit, window, presentation) { }
};
struct zavVynSldShowWinQueryCloseNotify : zavSlideShowWindowNotify {
    explicit zavVynSldShowWinQueryCloseNotify(IKCoreObject *window)
        : zavSlideShowWindowNotify(NotifyShowQueryClose, window) { }
    bool mayClose = true; ///< answer
};
struct zavVynSldShowWinCaptionChangedNotify : zavSlideShowWindowNotify {
    zavVynSldShowWinCaptionChangedNotify(IKCoreObject *window, QString caption)
        : zavSlideShowWindowNotify(NotifyShowCaption, window), caption(std::move(caption)) { }
    QString caption;
};
struct zavVynSldShowWinSwitchSlidedNotify : zavSlideShowWindowNotify {
    zavVynSldShowWinSwitchSlidedNotify(IKCoreObject *window, int value)
        : zavSlideShowWindowNotify(NotifyShowSlide, window), value(value) { }
    int value;
};
struct zavVynSldShowWinSwitchFrameNotify : zavSlideShowWindowNotify {
    zavVynSldShowWinSwitchFrameNotify(IKCoreObject *window, int value)
        : zavSlideShowWindowNotify(NotifyShowFrame, window), value(value) { }
    int value;
};
struct zavVynSldShowWinSwitchAnimationNotify : zavSlideShowWindowNotify {
    explicit zavVynSldShowWinSwitchAnimationNotify(IKCoreObject *window)
        : zavSlideShowWindowNotify(NotifyShowAnimation, window) { }
};
struct zavVynSldShowWinMediaNotify : zavSlideShowWindowNotify {
    explicit zavVynSldShowWinMediaNotify(IKCoreObject *window) : zavSlideShowWindowNotify(NotifyShowMedia, window) { }
    ZVALUE media = 0;
    int kind = 0;
    int action = 1;
    RECT rect;
    int valueA = 0, valueB = 0;
    RECT second;
    QString source;
    int last = 0;
};
struct zavVynShowPlayMediaBarNotify : zavNotify {
    explicit zavVynShowPlayMediaBarNotify(IKCoreObject *sender) : zavNotify(NotifyPlayBars, sender) { }
    std::vector<IKCoreObject *> showWindows;
    void *control = nullptr;
};

// ---- Main window and services of the program ----

struct zavVynMainWinGetCaptionNotify : zavNotify {
    zavVynMainWinGetCaptionNotify(IKCoreObject *window, QString &caption)
        : zavNotify(NotifyMainWindowGetCaption, window), caption(caption) { }
    QString &caption; ///< answer: receivers may bring it up to date
};
struct zavVynMainWinUpdateMediaBarNotify : zavNotify {
    explicit zavVynMainWinUpdateMediaBarNotify(IKCoreObject *window) : zavNotify(NotifyMainWindowMediaBar, window) { }
};
struct zavVynMainWinDelayShowPpsNotify : zavNotify {
    zavVynMainWinDelayShowPpsNotify(IKCoreObject *window, IUnknown *player)
        : zavNotify(NotifyMainWindowDelayShow, window), player(player) { }
    IUnknown *player;
};
struct zavVynTextBoxGalleryUpdateDataNotify : zavNotify {
    explicit zavVynTextBoxGalleryUpdateDataNotify(IKCoreObject *window) : zavNotify(NotifyTextBoxGallery, window) { }
};
struct zavVynPresSlidesChangedNotify : zavNotify {
    explicit zavVynPresSlidesChangedNotify(IKCoreObject *presentation) : zavNotify(NotifySlidesChanged, presentation) { }
};

/// A question to a service that may not exist; the sender is the application.
struct zavVynGlobalServicesNotify : zavNotify {
    using zavNotify::zavNotify;
    int available = 0; ///< answer
    int action = 0; ///< 0 query, 1 do it
};
struct zavVynServiceVideoExportNotify : zavVynGlobalServicesNotify {
    zavVynServiceVideoExportNotify(IKCoreObject *application, int format, QString path)
        : zavVynGlobalServicesNotify(NotifyVideoExport, application), format(format), path(std::move(path)) { }
    int format;
    QString path;
    bool openAfter = false;
};
struct zavVynServiceImageExportNotify : zavVynGlobalServicesNotify {
    zavVynServiceImageExportNotify(IKCoreObject *application, int format, QString path)
        : zavVynGlobalServicesNotify(NotifyImageExport, application), format(format), path(std::move(path)) { }
    int format;
    QString path;
    bool openAfter = false;
    int mode = 0; ///< 0 save as, 1 save as image
};
struct zavVynServicePopupNotify : zavVynGlobalServicesNotify {
    using zavVynGlobalServicesNotify::zavVynGlobalServicesNotify;
    int x = 0, y = 0; ///< of the popup, device pixels of the screen
};
struct zavVynServiceApowerNotify : zavVynServicePopupNotify {
    explicit zavVynServiceApowerNotify(IKCoreObject *application) : zavVynServicePopupNotify(NotifyApower, application) { }
};
struct zavVynServiceBulletScreenNotify : zavVynServicePopupNotify {
    explicit zavVynServiceBulletScreenNotify(IKCoreObject *application)
        : zavVynServicePopupNotify(NotifyBulletScreen, application) { }
};
struct zavVynServicePlayerCaptureNotify : zavVynServicePopupNotify {
    explicit zavVynServicePlayerCaptureNotify(IKCoreObject *application)
        : zavVynServicePopupNotify(NotifyPlayerCapture, application) { }
    IUnknown *presentation = nullptr;
    int kind = 27;
    int shown = 0; ///< answer
};
