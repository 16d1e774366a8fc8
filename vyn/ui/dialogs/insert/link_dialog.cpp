// The program's part of the dialog for links: the places in the presentation, and where links are written.
#include "core/app/dialog/hyperlink_dialog.h"
#include "core/base/strings.h"
#include "vyn/commands/insert/insert.h"
#include "vyn/ui/dialogs/dialogs.h"
#include "vyn/ui/dialogs/insert/places.h"
#include "vyn/ui/dialogs/insert/slide_preview.h"

#include <QHBoxLayout>
#include <QLineEdit>
#include <QTreeWidget>

using zbase::tv_stdptr;

namespace {

class Places final : public KHyperlinkWidget {
public:
    explicit Places(QWidget *parent)
        : KHyperlinkWidget(parent)
        , m_tree(new QTreeWidget)
    {
        auto *layout = new QHBoxLayout(this);
        auto *preview = new KSlidePreview(this);
        layout->setContentsMargins({});
        layout->addWidget(m_tree, 1);
        layout->addWidget(preview);
        m_tree->setHeaderHidden(true);
        connect(m_tree, &QTreeWidget::currentItemChanged, preview, [this, preview] {
            LinkValue place;
            preview->showSlide(m_target && placeIn(m_tree, &place) ? slideOfLink(m_target->presentation(), place) : nullptr);
        });
    }
    int initPage(KDialogWrapperBase *wrapper) override
    {
        m_page = reinterpret_cast<int *>(wrapper->getContext(QStringLiteral("activePage")).value<quintptr>());
        return 0;
    }
    void setObjParam(IUnknown *object) override
    {
        m_target = zbase::queryInterface<ILinkTarget>(object);
        m_old = m_target ? m_target->link() : LinkValue();
    }
    bool canEditTextToDisplay(int, int) override { return !m_old.hasOwnText; }
    QString textToDisplay(int) override { return m_old.text; }
    int initialPage(const VARIANT *) override
    {
        return m_old.address.startsWith(QLatin1String("mailto:"), Qt::CaseInsensitive) ? LinkToMail
            : m_old.jump && m_old.address.isEmpty()                                    ? LinkToPlace
                                                                                       : LinkToFile;
    }
    void loadPageFields(const VARIANT *, int page, QString &screenTip, QLineEdit *address, QLineEdit *mail, QLineEdit *subject) override
    {
        screenTip = m_old.tip;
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
        if (m_target)
            fillWithPlaces(m_tree, m_target->presentation(), m_old);
    }
    void loadLink(int &activePage, QString &, bool &mayReplaceText, bool &isLink, QLineEdit *address, QLineEdit *mail, QLineEdit *textEdit,
        QLineEdit *subject, QString *screenTip, int) override
    {
        activePage = initialPage(nullptr);
        isLink = m_old.jump > 0;
        mayReplaceText = !m_old.hasOwnText && m_old.text.isEmpty();
        textEdit->setEnabled(canEditTextToDisplay(0, 0));
        textEdit->setText(m_old.hasOwnText ? tr("(the selected object)") : m_old.text);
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
        if (m_page && *m_page == LinkToPlace && !placeIn(m_tree, &value))
            return;
        value.tip = screenTip;
        if (textEdit->isEnabled())
            value.text = text.isEmpty() && !value.address.isEmpty() ? value.address : text;
        if (value.text.isEmpty() && m_tree->currentItem())
            value.text = m_tree->currentItem()->text(0);
        if (m_target)
            m_target->setLink(value);
    }
    void removeLink() override
    {
        if (m_target)
            m_target->removeLink();
    }

private:
    QTreeWidget *m_tree;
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
