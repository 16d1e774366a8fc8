#pragma once
#include "core/app/dialog/shell_dialog.h"
#include "vyn/application/presentation/presentation.h"

class KComboBoxEx;
class KUnitCtrl;
class QLabel;
class QRadioButton;
class QSpinBox;

/// A size in centimetres: out of a list or one's own, upright or lying. Its widgets belong to the dialog.
class KPageSizeFields : public QObject {
    Q_OBJECT
public:
    KPageSizeFields(QWidget *parent, double least, double most);
    /// Behind them the list has one for all other sizes, which are `custom` when it is chosen, or stay when that is empty.
    void setPresets(const QStringList &names, const QVector<QSizeF> &sizes, const QSizeF &custom);
    /// preset: the one to show among several of that size; -1 finds one.
    void setSize(const QSizeF &centimetres, int preset = -1);
    QSizeF size() const;
    int preset() const;
    /// False when a side is too short or too long: it becomes the nearest that is possible, and gets the focus.
    bool checkSize();
    /// List, width, height, portrait, landscape, image.
    void setNames(std::initializer_list<const char *> names);

    KComboBoxEx *list;
    KUnitCtrl *width, *height;
    QRadioButton *portrait, *landscape;
    QLabel *image;

private:
    void choose(int preset);
    void turn();
    void follow(int preset);
    bool keepsLimits(KUnitCtrl *side);
    QSizeF oriented(const QSizeF &size) const;

    QVector<QSizeF> m_sizes;
    const double m_least, m_most;
};

/// The sizes of slides and of printed paper, and the first slide's number. The object is the presentation.
class KxPageSetupDlg : public KxShellDialog {
    Q_OBJECT
public:
    explicit KxPageSetupDlg(QWidget *parent = nullptr);
    int dialogType() const override;
    HRESULT dialogUpdate() override;
    /// Asks how to scale when slides get another size.
    void accept() override;

private:
    zbase::tv_stdptr<KVPresentation> m_presentation;
    KPageSizeFields *m_slides, *m_paper;
    QSpinBox *m_firstNumber;
    QSizeF m_slidesBefore, m_paperBefore;
};

/// What becomes of the content when slides get another size. The user data is a ScaleSlideMode.
class KxVynScaleSlideModeDlg : public KxShellDialog {
    Q_OBJECT
public:
    explicit KxVynScaleSlideModeDlg(QWidget *parent = nullptr);
    int dialogType() const override;
};
