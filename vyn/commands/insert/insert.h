#pragma once
// Links, actions, dates, numbers, headers and footers.
#include "core/base/ptr.h"
#include "core/base/unknown.h"

#include <QColor>
#include <QImage>
#include <QString>
#include <QUrl>

#include <optional>

class AbstractLayerControl;
struct IKMsgHandler;
struct IKTextRange;
struct IPresentation;
struct ISlideBase;
namespace vynoldapi {
struct ActionSetting;
}

/// Opens embedded files by a double click. With a reference.
IKMsgHandler *createObjectOpener(AbstractLayerControl *shapes);

enum InsertDialog : int {
    HeaderFooterDialog = 0x8009, ///< user data: HeaderFooterPages
    ActionSettingsDialog = 0x800E, ///< object: vynoldapi::ActionSettings
    DateTimeDialog = 0x8016, ///< user data: DateTimeChoice
    EditLinksDialog = 0x8045, ///< of the active presentation
    LinkDialog = 0x8046, ///< object: ILinkTarget
    ObjectDisplayDialog = 0x804B ///< user data: ObjectDisplay
};

/// What is seen of an object of another program.
struct ObjectDisplay {
    enum Form { Content, Icon, OnlyPicture } form = Content; ///< OnlyPicture: the file behind it goes
    QString label; ///< of the icon
};

/// What the dialog of headers and footers is about.
struct HeaderFooterPages {
    std::vector<ISlideBase *> pages; ///< the slides, or the master, that "Apply" means
    ISlideBase *notes = nullptr; ///< whose settings the second tab shows; null: the notes master's
    bool startsWithNotes = false;
};

struct DateTimeChoice {
    int format = -1; ///< of the numbered formats; -1: none chosen
    int language = 0; ///< in: that of the text; out: the chosen one
    bool updates = false;
};

/// In place of what the range holds, within the caller's step.
HRESULT insertDateTime(IKTextRange *range, const DateTimeChoice &choice);

/// How linked text looks, now and after the dialog. Invalid colours are those of the theme.
struct KVynHyperLinkData {
    QColor linkColor, visitedLinkColor;
    bool isUnderlined = true;
    bool applyToAll = false; ///< else only the link that is edited
};

/// Where a link leads, and what stands for it.
struct LinkValue {
    enum Jump { ToAddress = 7, ToNextSlide = 1, ToPreviousSlide, ToFirstSlide, ToLastSlide, ToShow = 10 };
    int jump = 0; ///< 0: there is no link
    QString address, place; ///< place: "id,number,title" of a slide here, or what an address means within its document
    bool isChosen = false; ///< people typed or picked the address in this dialog. Who only looks where a stranger's link leads has chosen nothing
    QString show;
    bool returns = false; ///< after the show
    QString tip;
    QString text;
    bool hasOwnText = false; ///< of a shape, or of several lines: it can't be changed
    int page = -1; ///< of the dialog; -1: that which the link needs
    std::optional<KVynHyperLinkData> look; ///< that somebody chose; else it stays
};

/// userData: KVynHyperLinkData
constexpr int LinkColorDialog = 20617;

/// The text or shape that gets a link.
struct ILinkTarget : IUnknown {
    virtual LinkValue link() = 0;
    /// Text that the link gets when it differs from what is there.
    virtual HRESULT setLink(const LinkValue &value) = 0;
    virtual HRESULT removeLink() = 0;
    /// Shapes have none.
    virtual std::optional<KVynHyperLinkData> look() = 0;
    virtual IPresentation *presentation() = 0;
};
Z_NAMED_IID(ILinkTarget)

// What a click or the mouse does, as a link.
LinkValue linkOf(vynoldapi::ActionSetting *setting);
HRESULT setLink(vynoldapi::ActionSetting *setting, const LinkValue &value);
/// What the presentation calls a file or program that people choose for clicks: whoever gets his form back learns no folder from that.
QString nameOfOwnLink(const QString &address);
/// For callers that have no selection.
zbase::tv_stdptr<ILinkTarget> linkTargetOf(vynoldapi::ActionSetting *setting);

/// Asks for a page of the web. User data: a ChosenWebPage.
constexpr int WebPageDialog = 20644;
struct ChosenWebPage {
    QUrl address; ///< may be where the dialog begins
    QImage picture; ///< what the slide shows of it
};

/// Records from the microphone. User data: a RecordedSound.
constexpr int RecordSoundDialog = 20642;
struct RecordedSound {
    QString path; ///< where it is written to
    QString name; ///< what the user calls it
};
