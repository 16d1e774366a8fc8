#pragma once
#include "core/base/core_object.h"
#include "vyn/api/interfaces/document_window.h"

/// Keeps how the column of thumbnails looks, and tells the widget of the window about changes.
class KVThumbnailWindow : public KCoreObject<IKThumbnailWindow> {
    Z_MAP_BEGIN(KVThumbnailWindow)
    Z_ITEM(IKThumbnailWindow)
    Z_MAP_END
public:
    int GetWidth() override { return m_width; }
    void SetWidth(int width) override;
    int IsVisible() override { return m_visible; }
    /// Always announced: a user may have closed the column in the widget.
    void SetVisible(int visible) override;
    /// People did it in the widget.
    void noteVisible(int visible) { m_visible = visible; }
    void GetWidthRange(int *lowest, int *highest) override;
    void SetWidthRange(int lowest, int highest) override;
    int GetPosition() override { return m_position; }
    void SetPosition(int position) override;

private:
    void announce(int code);

    int m_visible = 1;
    int m_width = 0, m_lowest = 0, m_highest = 0;
    int m_position = 0;
};
