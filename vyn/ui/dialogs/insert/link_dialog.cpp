// The program's part of the dialog for links: the places in the presentation, and where links are written.
#include "core/app/application/application.h"
#include "core/app/dialog/control_names.h"
#include "core/app/dialog/hyperlink_dialog.h"
#include "core/app/style/style.h"
#include "core/base/strings.h"
#include "core/runtime/downloads.h"
#include "vyn/api/interfaces/links.h"
#include "vyn/application/services/upload.h"
#include "vyn/automation/shapes/actions/link_rules.h"
#include "vyn/commands/dispatch/run_dialog.h"
#include "vyn/commands/insert/insert.h"
#include "vyn/model/document/document_queries.h"
#include "vyn/model/document/presentation_collections.h"
#include "vyn/model/document/presentation_operations.h"
#include "vyn/model/slides/slide_lookup.h"
#include "vyn/ui/dialogs/dialogs.h"
#include "vyn/ui/dialogs/insert/place_pickers.h"
#include "vyn/ui/dialogs/insert/places.h"

#include <QAction>
#include <QCheckBox>
#include <QFileInfo>
#include <QLineEdit>
#include <QTreeWidget>
#include <QVBoxLayout>

using zbase::tv_stdptr;

namespace {

// These values are stored under KindRole. They start at 1, so a node without data, which reads as
// 0, matches none of them. The two groups are headings and lead nowhere.
enum HyperlinkNodeKind { Jump = 1, SlideGroup, SlidePlace, ShowGroup, ShowPlace };
enum NodeRole { KindRole = Qt::UserRole, TargetRole };

// Edits one link in three stages: setObjParam reads the present link into m_old, loadLink,
// loadPageFields and fillTree show it, and applyLink builds a fresh LinkValue and hands it to
// m_target. The object has to be set before the fields are filled, since they take their contents
// from m_old.
class KxHyperlinkVynPage final : public KHyperlinkWidget {
public:
    explicit KxHyperlinkVynPage(QWidget *parent)
        : KHyperlinkWidget(parent)
        , m_tree(new QTreeWidget)
        , m_preview(new KSlidePreview(KQIVStyle::dpiScaledSize({ 187, 120 })))
        , m_returns(new QCheckBox(tr("&Show and return")))
    {
        auto *label = new QLabel(tr("Select a pla&ce in this document:"));
        label->setBuddy(m_tree);
        m_tree->setHeaderHidden(true);
        auto *left = new QVBoxLayout, *right = new QVBoxLayout;
        left->addWidget(label);
        left->addWidget(m_tree);
        right->addWidget(new QLabel(tr("Slide preview:")));
        right->addWidget(m_preview);
        right->addWidget(m_returns);
        right->addStretch();
        auto *layout = new QHBoxLayout(this);
        layout->setContentsMargins({});
        layout->addLayout(left, 1);
        layout->addLayout(right);
        nameControls({ { "vstVYN", m_tree }, { "pbSlidePreviewLabel", m_preview }, { "cbShowAndReturn", m_returns } });
        connect(m_tree, &QTreeWidget::itemSelectionChanged, this, &KxHyperlinkVynPage::followPlace);
        connect(m_tree, &QTreeWidget::itemDoubleClicked, this, &KHyperlinkWidget::placeChosen);
    }
    int initPage(KDialogWrapperBase *wrapper) override
    {
        // The context carries the address of an int, packed as a number. Reading through the
        // pointer later gives the page that is active at that moment, so the int must outlive this
        // widget. A missing entry yields a null pointer, which is why applyLink tests m_page
        // before each use.
        m_page = reinterpret_cast<int *>(wrapper->getContext(QStringLiteral("activePage")).value<quintptr>());
        return 0;
    }
    void setObjParam(IUnknown *object) override
    {
        m_target = zbase::queryInterface<ILinkTarget>(object);
        // The object may be a link target itself or an action setting that leads to one, and the
        // setting wins if both interfaces answer. With neither, m_target stays null and the page
        // works with an empty LinkValue.
        if (const auto setting = zbase::queryInterface<vynoldapi::ActionSetting>(object))
            m_target = linkTargetOf(setting.get());
        m_old = m_target ? m_target->link() : LinkValue();
        m_look = m_target ? m_target->look() : std::nullopt;
    }
    bool canEditTextToDisplay(int, int) override { return !m_old.hasOwnText; }
    QString textToDisplay(int) override { return m_old.text; }
    int initialPage(const VARIANT *) override
    {
        if (m_old.page >= 0)
            return m_old.page;
        // The order of these cases matters: a mail address is recognized before the jump is looked
        // at, and a jump counts as a place in this document just when it has no address. A jump
        // with the address "a.pptx" thus opens the file page, while an object without a link opens
        // the page used last.
        return m_old.address.startsWith(QLatin1String("mailto:"), Qt::CaseInsensitive) ? LinkToMail
            : m_old.jump && m_old.address.isEmpty()                                    ? LinkToPlace
            : m_old.jump                                                               ? LinkToFile
                                                                                       : s_last;
    }
    void loadPageFields(const VARIANT *, int page, QString &screenTip, QLineEdit *address, QLineEdit *mail, QLineEdit *subject) override
    {
        screenTip = m_old.tip;
        offerUpload(address);
        if (page == LinkToFile) {
            const QString leadsTo = shownAddress(m_target ? m_target->presentation() : nullptr, m_old.address);
            // The place follows the address after a '#': if "a.pptx" is shown for the address and
            // the place is "3", the field reads "a.pptx#3". With nothing to show for the address,
            // the place is left out too.
            address->setText(m_old.place.isEmpty() || leadsTo.isEmpty() ? leadsTo : leadsTo + '#' + m_old.place);
        }
        // Must come after the field is filled, because applyLink compares the field with this text
        // to learn whether somebody edited it.
        m_shown = address->text();
        QString to, about;
        if (page == LinkToMail && KxHyperlinkDlg::parseMail(m_old.address, &to, &about)) {
            mail->setText(to);
            subject->setText(about);
        }
    }
    void fillTree() override
    {
        m_returns->setChecked(m_old.returns);
        m_tree->clear();
        if (m_target && m_target->presentation())
            addPlaces(m_target->presentation());
        m_tree->expandAll();
        // When no node matches the old link, nothing gets selected and no signal can be counted
        // on, so the preview and the check box are brought up to date here.
        followPlace();
    }
    void loadLink(int &activePage, QString &, bool &mayReplaceText, bool &isLink, QLineEdit *address, QLineEdit *mail, QLineEdit *textEdit,
        QLineEdit *subject, QString *screenTip, int) override
    {
        activePage = initialPage(nullptr);
        isLink = m_old.jump > 0;
        // Text that is empty or merely repeats the address carries no wording of its own, so it
        // may be replaced. Anything else was worded by somebody and stays.
        mayReplaceText = !m_old.hasOwnText && (m_old.text.isEmpty() || m_old.text == m_old.address);
        textEdit->setEnabled(canEditTextToDisplay(0, 0));
        // The placeholder cannot end up in the document: it appears just when the field is
        // disabled, and applyLink takes no text from a disabled field.
        textEdit->setText(m_old.hasOwnText ? tr("<<Selection in document>>") : m_old.text);
        loadPageFields(nullptr, activePage, *screenTip, address, mail, subject);
    }
    QTreeWidgetItem *addNode(QTreeWidgetItem *parent, const QString &text, int kind, const QString &target, IUnknown *) override
    {
        auto *item = new QTreeWidgetItem(parent ? parent : m_tree->invisibleRootItem(), { text });
        item->setData(0, KindRole, kind);
        // A node without a separate target stores its own text instead, so findPlace can read
        // TargetRole without a special case.
        item->setData(0, TargetRole, target.isEmpty() ? text : target);
        // Headings remain enabled but cannot be selected, so a click on one does not replace the
        // chosen place.
        if (kind == SlideGroup || kind == ShowGroup)
            item->setFlags(Qt::ItemIsEnabled);
        return item;
    }
    bool hasColors() const override { return m_look.has_value(); }
    // The color dialog writes straight into m_look through this pointer. Callers must check
    // hasColors first, because an empty optional may not be dereferenced.
    bool chooseColors() override { return runDialog(LinkColorDialog, nullptr, &*m_look) == DialogConfirmed; }
    void applyLink(int, const QString &address, const QString &subAddress, const QString &screenTip, const QString &text, const QString &, int,
        QWidget *textEdit, QLineEdit *addressEdit, QLineEdit *, IUnknown *, bool, bool applyColors) override
    {
        LinkValue value;
        value.jump = LinkValue::ToAddress;
        value.address = m_page && *m_page == LinkToMail ? KxHyperlinkDlg::withOtherFields(address, m_old.address) : address;
        value.place = subAddress;
        if (m_page && *m_page == LinkToFile) {
            // The field may show something other than the stored address, so untouched text must
            // not be written back. If "a.pptx#3" was shown and left alone, the old address and
            // place are kept as two separate values and isChosen is false.
            value.isChosen = addressEdit->text() != m_shown;
            value.address = value.isChosen ? address : m_old.address;
            value.place = value.isChosen ? subAddress : m_old.place;
        }
        const bool isPlace = m_page && *m_page == LinkToPlace;
        // findPlace replaces the jump, address, place and show set so far. If no place is
        // selected, the method leaves here, before the link or the remembered page has changed.
        if (isPlace && !findPlace(&value))
            return;
        // Without applyColors the look stays unset in the new value, even if colors were picked in
        // the color dialog.
        if (applyColors)
            value.look = m_look;
        value.returns = m_returns->isChecked();
        value.tip = screenTip;
        // Typed text comes first, unless it is empty or just repeats the address. After that a
        // place gives its title, and any other link gets words made from its address. A disabled
        // field leaves the text at its default.
        if (textEdit->isEnabled())
            value.text = !text.isEmpty() && text != address ? text : isPlace ? textOfPlace() : wordsForAddress(m_target ? m_target->presentation() : nullptr, address);
        if (m_target)
            m_target->setLink(value);
        // The value is static, so the next dialog in this run of the program starts from it when
        // its object has no link yet.
        s_last = m_page ? *m_page : s_last;
    }
    void removeLink() override
    {
        if (m_target)
            m_target->removeLink();
    }

private:
    /// Files that lie on this machine only lead others nowhere.
    void offerUpload(QLineEdit *address)
    {
        const QString service = QStringLiteral("attachments");
        // Fields can be loaded more than once, and each pass would add another button. An existing
        // action therefore ends the method, as does a service without a URL.
        if (KDomainMgr::getInstance()->getDomainUrl(service).isEmpty() || !address->actions().isEmpty())
            return;
        QAction *upload = address->addAction(KApplication::loadIcon(QStringLiteral("SaveAs")), QLineEdit::TrailingPosition);
        upload->setToolTip(tr("Upload this file and link to it there"));
        // The path is read at the click, so it is whatever the field holds by then. After a
        // successful upload the field takes the new address, which no longer equals m_shown, so
        // applyLink treats it as chosen. A failure shows a message and leaves the field alone.
        connect(upload, &QAction::triggered, this, [this, service, address] {
            const QFileInfo file(address->text());
            uploadFile(service, file.absoluteFilePath(), uploadPath(file.absoluteFilePath(), file.suffix()), tr("Uploading a file"), this,
                [address](const QString &there, const QString &error) {
                    if (error.isEmpty())
                        address->setText(there);
                    else
                        KxApplication::messageBox(error);
                });
        });
    }
    void addPlaces(IPresentation *presentation)
    {
        const auto add = [this](QTreeWidgetItem *parent, const QString &text, HyperlinkNodeKind kind, const QString &target, bool isCurrent) {
            QTreeWidgetItem *item = addNode(parent, text, kind, target, nullptr);
            // Making the item current also selects it, which runs followPlace through the
            // selection signal.
            if (isCurrent)
                m_tree->setCurrentItem(item);
        };
        // The strings are turned back into actions by classifyJumpTarget in findPlace. The numbers
        // beside them serve just to find the entry that matches the old link, so the two must
        // agree in each row.
        const std::tuple<QString, const char *, int> jumps[] = { { tr("First Slide"), "-1,-1,FIRST", LinkValue::ToFirstSlide },
            { tr("Last Slide"), "-1,-1,LAST", LinkValue::ToLastSlide }, { tr("Next Slide"), "-1,-1,NEXT", LinkValue::ToNextSlide },
            { tr("Previous Slide"), "-1,-1,PREV", LinkValue::ToPreviousSlide } };
        for (const auto &[name, target, jump] : jumps)
            add(nullptr, name, Jump, QLatin1String(target), m_old.jump == jump);
        QTreeWidgetItem *slides = addNode(nullptr, tr("Slide Title"), SlideGroup, {}, nullptr);
        // The slide's id stands before the first comma: "256,2,Plan" gives 256. Text that is empty
        // or not a number gives 0.
        const auto idIn = [](const QString &place) { return place.section(QLatin1Char(','), 0, 0).toInt(); };
        // A place counts as a slide of this presentation just when there is no address beside it.
        // Comparing ids rather than whole places still finds the slide after the rest of its
        // place, such as the title, has changed. Zero means that no slide is linked.
        const int linked = m_old.address.isEmpty() && m_old.jump == LinkValue::ToAddress ? idIn(m_old.place) : 0;
        for (int i = 0; presentation->slides()->item(i); ++i) {
            const QString place = placeOfSlide(presentation, i);
            add(slides, slideCaption(presentation, i), SlidePlace, place, linked && linked == idIn(place));
        }
        const QStringList shows = customShowNames(presentation);
        // The heading is left out when there are no custom shows. The null pointer is then never
        // used, since the loop below has nothing to run over.
        QTreeWidgetItem *custom = shows.isEmpty() ? nullptr : addNode(nullptr, tr("Custom Show"), ShowGroup, {}, nullptr);
        for (const QString &show : shows)
            add(custom, show, ShowPlace, show, m_old.jump == LinkValue::ToShow && m_old.show == show);
    }
    /// Where the chosen node leads; false when that is nowhere.
    bool findPlace(LinkValue *value) const
    {
        // Focus alone makes the first place the current one: a link whose slide is gone would lead there.
        const QTreeWidgetItem *item = m_tree->selectedItems().value(0);
        // No selection is treated like a heading, so the check below also guards the item against
        // being null.
        const int kind = item ? item->data(0, KindRole).toInt() : SlideGroup;
        if (kind == SlideGroup || kind == ShowGroup)
            return false;
        const QString target = item->data(0, TargetRole).toString();
        value->jump = kind == ShowPlace ? int(LinkValue::ToShow) : kind == SlidePlace ? int(LinkValue::ToAddress) : int(classifyJumpTarget(nullptr, target).action);
        // applyLink has already put an address into the value. It must go, or a jump inside the
        // document would still name a file.
        value->address.clear();
        value->place = kind == SlidePlace ? target : QString();
        value->show = kind == ShowPlace ? target : QString();
        return true;
    }
    /// A slide's title goes without its number.
    QString textOfPlace() const
    {
        LinkValue value;
        if (!findPlace(&value))
            return {};
        // Taking everything from the third part on keeps commas that belong to the title:
        // "256,2,Plan, part one" gives "Plan, part one".
        return value.jump == LinkValue::ToAddress ? value.place.section(QLatin1Char(','), 2) : m_tree->currentItem()->text(0);
    }
    void followPlace()
    {
        LinkValue value;
        // Without a target findPlace is not called, so the value keeps its defaults and the
        // preview is cleared by the null slide.
        const bool isPlace = m_target && findPlace(&value);
        m_preview->showSlide(isPlace ? slideOfPlace(m_target->presentation(), value) : nullptr);
        // Returning afterwards is offered for custom shows alone, so the box is disabled for
        // slides and for the other jumps.
        m_returns->setEnabled(value.jump == LinkValue::ToShow);
        Q_EMIT placeChanged(textOfPlace());
    }

    QTreeWidget *m_tree;
    KSlidePreview *m_preview;
    QCheckBox *m_returns;
    tv_stdptr<ILinkTarget> m_target;
    LinkValue m_old;
    std::optional<KVynHyperLinkData> m_look;
    int *m_page = nullptr;
    QString m_shown; ///< by the field for addresses, before anybody wrote there
    static inline int s_last = LinkToFile; ///< where people made the last one: an index has thirty
};

class KxHyperlinkWrapperVYN final : public KxWrapper {
public:
    KHyperlinkWidget *createPage(QWidget *dialog) override { return new KxHyperlinkVynPage(dialog); }
};

class KxHyperlinkVynDlg final : public KxHyperlinkDlg {
public:
    using KxHyperlinkDlg::KxHyperlinkDlg;
    int dialogType() const override { return LinkDialog; }
};

}

// The classes above are local to this source, so other code gets the dialog and its page of places
// through these two functions.
IShellDialogInit *makeLinkDialog(QWidget *parent)
{
    return new KxHyperlinkVynDlg(parent);
}

KDialogWrapperBase *makeLinkPlaces()
{
    return new KxHyperlinkWrapperVYN;
}
