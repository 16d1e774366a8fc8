#pragma once
// Slides and custom shows as targets of links.
#include "core/app/dialog/shell_dialog.h"

#include <QLabel>

class QCheckBox;
class QListWidget;
class QVBoxLayout;
struct IPresentation;
struct ISlide;

/// A small picture of a slide.
class KSlidePreview : public QLabel {
public:
    explicit KSlidePreview(const QSize &size, QWidget *parent = nullptr);
    /// Null: of none.
    void showSlide(ISlide *slide);
};

/// A list of which one entry is chosen; a double click is enough.
class KPlacePicker : public KxShellDialog {
public:
    KPlacePicker(const QString &title, const QString &label, const QStringList &names, QWidget *parent);
    int dialogType() const override { return 0; }

protected:
    QListWidget *m_list;
    QVBoxLayout *m_left, *m_right;
};

class KxVynLinkToSlidesDlg : public KPlacePicker {
    Q_OBJECT
public:
    /// Slides count from 1 here. first: the one that is current; another number means the first slide.
    KxVynLinkToSlidesDlg(IPresentation *presentation, int first, QWidget *parent = nullptr);
    int selectedSlideNumber() const;

private:
    KSlidePreview *m_preview;
};

class KxVynLinkToCustomShowsDlg : public KPlacePicker {
    Q_OBJECT
public:
    explicit KxVynLinkToCustomShowsDlg(IPresentation *presentation, QWidget *parent = nullptr);
    /// The first one when there is none of that name.
    void selectShow(const QString &name);
    void setShowAndReturn(bool on);
    bool isShowAndReturn() const;
    QString selectedShowName() const;

protected:
    void keyPressEvent(QKeyEvent *event) override;

private:
    QCheckBox *m_returns;
};
