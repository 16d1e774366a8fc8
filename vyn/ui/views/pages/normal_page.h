#pragma once
#include "vyn/ui/views/pages/thumbnail_page.h"

class KxVynTabWidget;

/// The page where presentations are made: thumbnails and outline in a column, the slide, its notes below.
class KxVynVpSlideNormal : public KxVynThumbnailViewPage {
    Q_OBJECT
public:
    KxVynVpSlideNormal(KxSubWindow *window, KxVynViewPages *pages, IKVynViewPage *core, KxViews *views);

    KxVynView *mainView() const override;
    bool isNoteViewVisible() const;
    void setNoteViewVisible(bool visible);
    /// The user wants it otherwise, from now on in every window.
    void toggleNotes();
    /// A fifth of the height for the notes, as for somebody who wants to write some.
    void openNotes();
    void showSlidesTab();
    void useCommands(const KxMainWindow *window) override;

protected:
    Content content() const override;
    int chrome() const override;
    int narrowestColumn() const override;
    int labelledColumn() const override;
    bool eventFilter(QObject *watched, QEvent *event) override;

private:
    void fitNotes();
    bool areNotesShut() const;
    void onTabChanged();
    void giveKeysToTab();

    KxVynPane *m_thumbnailsPane;
    KxVynPane *m_outlinePane;
    QWidget *m_slidesTab; ///< with the thumbnails
    QPointer<QWidget> m_newSlide; ///< the button below them
    KxVynPane *m_notesPane = nullptr;
    KxVynSlidePane *m_slidePane;
    KxVynTabWidget *m_tabs;
    QSplitter *m_vertical;
    static constexpr double UsualSlideShare = 0.9;
    double m_slideShare = UsualSlideShare; ///< of the height; 1: the notes are dragged shut
};

/// Masters and layouts, and the one that is edited.
class KxVynVpSlideMaster : public KxVynThumbnailViewPage {
    Q_OBJECT
public:
    KxVynVpSlideMaster(KxSubWindow *window, KxVynViewPages *pages, IKVynViewPage *core, KxViews *views);
    KxVynView *mainView() const override;

protected:
    bool isMasterPage() const override { return true; }

private:
    KxVynSlidePane *m_slidePane;
};
