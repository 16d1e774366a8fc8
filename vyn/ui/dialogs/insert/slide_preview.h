#pragma once
#include <QLabel>

struct IPresentation;
struct ISlide;

/// A small picture of the slide that a link would lead to.
class KSlidePreview : public QLabel {
public:
    explicit KSlidePreview(QWidget *parent = nullptr);
    /// Null: there is none to show.
    void showSlide(ISlide *slide);
};

/// Shows all slides by their titles; answers the number of the chosen one from 0, or -1.
int askForSlide(QWidget *parent, const QString &title, IPresentation *presentation);
