#pragma once
// A gallery whose entries are tried in the document while the pointer rests on them.
#include "core/app/gallery/gallery_command.h"

#include <QTimer>

class KTransPreviewEx;

class KPreviewGalleryCommand : public KxGalleryCommand {
    Q_OBJECT
public:
    static constexpr int Delay = 150; ///< milliseconds: who only passes by sees nothing

    KPreviewGalleryCommand(QObject *host, QObject *parent);
    void setPreviewedSource(KGalleryAbstractModel *model);

protected:
    /// What the change is called in the undo list.
    virtual QString step() const = 0;
    /// For click and preview alike, inside an open step. By default the core command with the entry's number.
    virtual void apply(int item);
    /// Before the step: reads what the entry needs. False: it can't be had.
    virtual bool prepare(int item) { return true; }
    /// Whether a preview changes all that a click does.
    virtual bool isPreviewWhole() const { return true; }

    bool isInPreview() const;
    void onIndexClicked(int index) override;

private:
    void hover(int index);
    void show();

    KTransPreviewEx *m_preview;
    QTimer m_delay;
    int m_hovered = -1;
    int m_shown = -1;
};
