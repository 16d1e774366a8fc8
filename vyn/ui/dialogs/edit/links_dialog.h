#pragma once
#include "core/app/dialog/shell_dialog.h"
#include "core/drawing/shape.h"

#include <QAbstractTableModel>

class KVPresentation;
class QCheckBox;
class QLabel;
class QPushButton;
class QTableView;

/// The links of the active presentation, a row each. A list of the moment when it was made; each change is one undo step.
class KxEditLinksHelper : public QAbstractTableModel {
    Q_OBJECT
public:
    enum Column { File, Type, Update, Columns };

    explicit KxEditLinksHelper(QObject *parent);
    int rowCount(const QModelIndex &parent = {}) const override;
    int columnCount(const QModelIndex & = {}) const override { return Columns; }
    QVariant data(const QModelIndex &index, int role) const override;
    QVariant headerData(int section, Qt::Orientation orientation, int role) const override;

    drawing::AbstractShape *linkAt(int row) const; ///< null outside
    /// The whole path, so that people see whose file it is.
    QString displayPath(int row) const;
    QString typeText(int row) const { return linkAt(row) ? m_links[size_t(row)].type : QString(); }
    /// False for a broken one.
    bool updatesByItself(int row) const;

    void updateNow(int row);
    void setAutoUpdate(int row, bool wanted);
    void changeSource(int row, const QString &path);
    void breakLink(int row);
    void openSource(int row);

private:
    template <class Change> void change(int row, const QString &name, Change &&change);

    KVPresentation *const m_presentation;
    struct Link {
        ObjectRef<drawing::AbstractShape> shape;
        QString type; ///< also after it was broken
    };
    std::vector<Link> m_links;
};

/// What the presentation shows of files elsewhere: brings it up to date, leads it to another file or parts it from there.
class KxEditLinksDlg : public KxShellDialog {
    Q_OBJECT
public:
    explicit KxEditLinksDlg(QWidget *parent = nullptr);
    int dialogType() const override;

private:
    void updateDetails();
    int row() const;

    KxEditLinksHelper *m_model;
    QTableView *m_table;
    QLabel *m_path, *m_type;
    QCheckBox *m_auto;
    std::vector<QPushButton *> m_changes;
};
