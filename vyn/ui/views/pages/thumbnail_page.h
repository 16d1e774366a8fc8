#pragma once
#include "vyn/ui/views/pages/view_page.h"

class KxVynPane;
class QSplitter;

/// A page with a column of thumbnails beside the slide. The column keeps its share of the page when the window changes,
/// or stays as narrow or wide as it can be when the user made it so.
class KxVynThumbnailViewPage : public KxVynViewPage {
    Q_OBJECT
public:
    using KxVynViewPage::KxVynViewPage;

    void setThumbnailWidth(int width);
    bool isThumbnailVisible() const;
    void showThumbnail(bool show);
    void setThumbnailWidthRange(int lowest, int highest);
    QPair<int, int> thumbnailWidthRange() const { return { m_lowest, m_highest }; }
    /// An IKThumbnailWindow::Position.
    void setThumbnailSide(int side);
    int thumbnailSide() const { return m_side; }
    /// Share of the page; 0 closes the column.
    void setThumbnailRatio(double ratio);
    double thumbnailRatio() const { return m_ratios[Thumbnails]; }

    void goNextSlide() override;
    void goPreviousSlide() override;

    /// As narrow as it can be, and back to its usual width.
    void collapseThumbnailRegion();
    void unfoldColumn();
    bool isCollapsed() const;

Q_SIGNALS:
    /// Share of the page, 0 when the column was closed.
    void thumbnailSizeChanged(double ratio, bool ofMasterPage);

protected:
    enum Content { Other, Thumbnails };

    /// Once, when the children of the splitter stand.
    void initColumn(QSplitter *splitter, QWidget *column, KxVynPane *thumbnails);
    virtual Content content() const { return Thumbnails; }
    /// Pixels of the column that belong to no view.
    virtual int chrome() const;
    /// The column never gets narrower, whatever its views could do with.
    virtual int narrowestColumn() const { return 0; }
    /// What the labels above it need.
    virtual int labelledColumn() const { return 0; }
    virtual bool isMasterPage() const { return false; }
    void fitColumn();
    bool eventFilter(QObject *watched, QEvent *event) override;

private:
    int shareBase() const;
    void keepShare() const;
    void setColumnSize(int size);
    int columnSize() const;
    void columnDragged();
    QPair<int, int> columnLimits() const;
    void sendKey(unsigned key);

    QSplitter *m_splitter = nullptr;
    QWidget *m_column = nullptr;
    KxVynPane *m_thumbnails = nullptr;
    double m_ratios[2] { 0.345, 0.164 };
    int m_lowest, m_highest;
    int m_side = 0;
    enum { Free, Narrowest, Widest } m_pinned[2] {};
};
