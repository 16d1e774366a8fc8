// The program's part of the dialog for links: the places in the presentation, and where links are written.
#include "core/app/application/application.h"
#include "core/app/dialog/hyperlink_dialog.h"
#include "core/app/style/style.h"
#include "core/base/strings.h"
#include "core/runtime/downloads.h"
#include "vyn/api/interfaces/links.h"
#include "vyn/application/services/upload.h"
#include "vyn/commands/insert/insert.h"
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

class Places final : public KHyperlinkWidget {
public:
    explicit Places(QWidget *parent)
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
        connect(m_tree, &QTreeWidget::currentItemChanged, this, &Places::followPlace);
        connect(m_tree, &QTreeWidget::itemDoubleClicked, this, &KHyperlinkWidget::placeChosen);
    }
    int initPage(KDialogWrapperBase *wrapper) override
    {
        m_page = reinterpret_cast<int *>(wrapper->getContext(QStringLiteral("activePage")).value<quintptr>());
        return 0;
    }
    void setObjParam(IUnknown *object) override
    {
        m_target = zbase::queryInterface<ILinkTarget>(object);
        if (const auto setting = zbase::queryInterface<vynoldapi::ActionSetting>(object))
            m_target = linkTargetOf(setting.get());
        m_old = m_target ? m_target->link() : LinkValue();
    }
    bool canEditTextToDisplay(int, int) override { return !m_old.hasOwnText; }
    QString textToDisplay(int) override { return m_old.text; }
    int initialPage(const VARIANT *) override
    {
        if (m_old.page >= 0)
            return m_old.page;
        return m_old.address.startsWith(QLatin1String("mailto:"), Qt::CaseInsensitive) ? LinkToMail
            : m_old.jump && m_old.address.isEmpty()                                    ? LinkToPlace
                                                                                       : LinkToFile;
    }
    void loadPageFields(const VARIANT *, int page, QString &screenTip, QLineEdit *address, QLineEdit *mail, QLineEdit *subject) override
    {
        screenTip = m_old.tip;
        offerUpload(address);
        if (page == LinkToFile)
            address->setText(m_old.place.isEmpty() || m_old.address.isEmpty() ? m_old.address : m_old.address + '#' + m_old.place);
        QString to, about;
        if (page == LinkToMail && KxHyperlinkDlg::parseMail(m_old.address, &to, &about)) {
            mail->setText(to);
            subject->setText(about);
        }
    }
    void fillTree() override
    {
        m_returns->setChecked(m_old.returns);
        if (m_target)
            fillWithPlaces(m_tree, m_target->presentation(), m_old);
        followPlace();
    }
    void loadLink(int &activePage, QString &, bool &mayReplaceText, bool &isLink, QLineEdit *address, QLineEdit *mail, QLineEdit *textEdit,
        QLineEdit *subject, QString *screenTip, int) override
    {
        activePage = initialPage(nullptr);
        isLink = m_old.jump > 0;
        mayReplaceText = !m_old.hasOwnText && m_old.text.isEmpty();
        textEdit->setEnabled(canEditTextToDisplay(0, 0));
        textEdit->setText(m_old.hasOwnText ? tr("<<Selection in document>>") : m_old.text);
        loadPageFields(nullptr, activePage, *screenTip, address, mail, subject);
    }
    QTreeWidgetItem *addNode(QTreeWidgetItem *, const QString &, int, const QString &, IUnknown *) override { return nullptr; }
    void applyLink(int, const QString &address, const QString &subAddress, const QString &screenTip, const QString &text, const QString &, int,
        QWidget *textEdit, QLineEdit *, QLineEdit *, IUnknown *, bool, bool) override
    {
        LinkValue value;
        value.jump = LinkValue::ToAddress;
        value.address = address;
        value.place = subAddress;
        const bool isPlace = m_page && *m_page == LinkToPlace;
        if (isPlace && !placeIn(m_tree, &value))
            return;
        value.returns = m_returns->isChecked();
        value.tip = screenTip;
        if (textEdit->isEnabled())
            value.text = !text.isEmpty() ? text : isPlace ? textOfPlace() : value.address;
        if (m_target)
            m_target->setLink(value);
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
        if (KDomainMgr::getInstance()->getDomainUrl(service).isEmpty() || !address->actions().isEmpty())
            return;
        QAction *upload = address->addAction(KApplication::loadIcon(QStringLiteral("SaveAs")), QLineEdit::TrailingPosition);
        upload->setToolTip(tr("Upload this file and link to it there"));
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
    /// A slide's title goes without its number.
    QString textOfPlace() const
    {
        LinkValue value;
        if (!placeIn(m_tree, &value))
            return {};
        return value.jump == LinkValue::ToAddress ? value.place.section(QLatin1Char(','), 2) : m_tree->currentItem()->text(0);
    }
    void followPlace()
    {
        LinkValue value;
        const bool isPlace = m_target && placeIn(m_tree, &value);
        m_preview->showSlide(isPlace ? slideOfPlace(m_target->presentation(), value) : nullptr);
        m_returns->setEnabled(value.jump == LinkValue::ToShow);
        Q_EMIT placeChanged(textOfPlace());
    }

    QTreeWidget *m_tree;
    KSlidePreview *m_preview;
    QCheckBox *m_returns;
    tv_stdptr<ILinkTarget> m_target;
    LinkValue m_old;
    int *m_page = nullptr;
};

class Wrapper final : public KxWrapper {
public:
    KHyperlinkWidget *createPage(QWidget *dialog) override { return new Places(dialog); }
};

class Dialog final : public KxHyperlinkDlg {
public:
    using KxHyperlinkDlg::KxHyperlinkDlg;
    int dialogType() const override { return LinkDialog; }
};

}

IShellDialogInit *makeLinkDialog(QWidget *parent)
{
    return new Dialog(parent);
}

KDialogWrapperBase *makeLinkPlaces()
{
    return new Wrapper;
}
