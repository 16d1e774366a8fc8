#pragma once
// Making and changing links. The dialog asks for addresses; the program's page knows the places in the document and writes
// the link.
#include "core/app/dialog/dialog_wrapper.h"
#include "core/app/dialog/shell_dialog.h"

#include <utility>

class QLineEdit;
class QPushButton;
class QStackedWidget;
class QTreeWidgetItem;
struct VARIANT;

enum KLinkPage : int { LinkToFile = 0, LinkToPlace = 2, LinkToMail = 3 };

/// The program's page of the dialog: the places in this document.
class KHyperlinkWidget : public KxCustomWidget {
    Q_OBJECT
public:
    explicit KHyperlinkWidget(QWidget *parent = nullptr)
        : KxCustomWidget(parent)
    {
    }
    HRESULT readFromWrapper(KDialogWrapperBase *) override { return S_OK; }
    HRESULT writeToWrapper(KDialogWrapperBase *) override { return S_OK; }

    virtual int initPage(KDialogWrapperBase *wrapper) = 0;
    virtual void setObjParam(IUnknown *object) = 0;
    virtual bool canEditTextToDisplay(int = 0, int = 0) = 0;
    virtual QString textToDisplay(int = 0) = 0;
    /// The page that shows the present link.
    virtual int initialPage(const VARIANT *unused = nullptr) = 0;
    virtual void loadPageFields(const VARIANT *unused, int page, QString &screenTip, QLineEdit *address, QLineEdit *mail, QLineEdit *subject) = 0;
    virtual void fillTree() = 0;
    virtual void loadLink(int &activePage, QString &text, bool &mayReplaceText, bool &isLink, QLineEdit *address, QLineEdit *mail, QLineEdit *textEdit,
        QLineEdit *subject, QString *screenTip, int = 0)
        = 0;
    virtual QTreeWidgetItem *addNode(QTreeWidgetItem *parent, const QString &text, int kind, const QString &target, IUnknown *object) = 0;
    /// Links of shapes have none.
    virtual bool hasColors() const { return false; }
    /// Asks for them; true when they are to be applied with the link.
    virtual bool chooseColors() { return false; }
    /// Writes the link; the context's "activePage" tells of which kind. A disabled text edit leaves the text as it is.
    virtual void applyLink(int, const QString &address, const QString &subAddress, const QString &screenTip, const QString &text, const QString &, int,
        QWidget *textEdit, QLineEdit *addressEdit, QLineEdit *mailEdit, IUnknown *colors, bool replaceText, bool applyColors)
        = 0;
    virtual void removeLink() = 0;

Q_SIGNALS:
    /// What stands for the chosen place; empty when none is.
    void placeChanged(const QString &text);
    /// By a double click, which is enough.
    void placeChosen();

protected:
    QString m_selectionLabel;
};

class KxWrapper : public KDialogWrapperBase {
    Q_OBJECT
public:
    /// The dialog owns the page.
    virtual KHyperlinkWidget *createPage(QWidget *dialog) = 0;
};

class KxHyperlinkDlg : public KxShellDialog {
    Q_OBJECT
public:
    explicit KxHyperlinkDlg(QWidget *parent = nullptr);
    HRESULT dialogUpdate() override;
    void accept() override;

    /// "mailto:a@b?subject=Hello" from its parts, and back; false when it is no mail link.
    static QString composeMail(const QString &address, const QString &subject);
    static bool parseMail(const QString &link, QString *address, QString *subject);
    /// Copies, bodies and the like of the former address, which the dialog doesn't show.
    static QString withOtherFields(QString mail, const QString &former);
    /// Adds the scheme that people leave out: "example.org" is meant as a web page.
    static QString completeAddress(const QString &typed);
    /// Behind a "#" stands a place, unless a file is called so.
    static std::pair<QString, QString> addressAndPlace(const QString &typed);

private:
    void showPage(int page);
    void updateText();

    KHyperlinkWidget *m_places = nullptr;
    QVector<QPushButton *> m_tabs;
    QStackedWidget *m_stack;
    QLineEdit *m_text, *m_address, *m_mail, *m_subject, *m_tip;
    QPushButton *m_ok, *m_remove, *m_colors;
    int m_page = LinkToFile;
    QString m_presentation, m_screenTip, m_target, m_place;
    bool m_mayReplaceText = false, m_isLink = false, m_appliesColors = false;
};
