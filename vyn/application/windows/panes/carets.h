#pragma once
#include "core/base/core_object.h"
#include "core/layer/view_objects.h"
#include "vyn/api/interfaces/panes.h"

/// Puts the caret of a pane where it belongs in the document, whatever the zoom.
class KVynCaret : public IVynCaret {
    Z_MAP_BEGIN(KVynCaret)
    Z_ITEM(IVynCaret)
    Z_MAP_END
public:
    virtual ~KVynCaret() = default;

    void init(IKView *view);
    /// Shows or hides the caret as it was last asked for.
    void refresh();
    /// After zooming, scrolling or a change of size.
    void updatePosition();

    HRESULT SetRect(const QRect &twips) override;
    HRESULT GetRect(QRect *twips) override;
    HRESULT SetVisible(int visible, int atOnce) override;
    HRESULT GetVisible(int *out) override;

private:
    zbase::tv_stdptr<ICaret> m_caret;
    IKViewportService *m_viewport = nullptr; ///< the view's own
    QRect m_rect;
    int m_visible = 0;
};

/// Keeps what it is told and draws nothing.
class KVynFakeCaret : public KCoreObject<ICaret> {
    Z_MAP_BEGIN(KVynFakeCaret)
    Z_ITEM(ICaret)
    Z_MAP_END
public:
    HRESULT get_Visible(int32_t *out) override { return *out = m_visible, S_OK; }
    HRESULT put_Visible(int32_t value) override { return m_visible = value != 0, S_OK; }
    HRESULT get_Left(int32_t *out) override { return *out = m_rect.left(), S_OK; }
    HRESULT put_Left(int32_t value) override { return m_rect.setLeft(value), S_OK; }
    HRESULT get_Top(int32_t *out) override { return *out = m_rect.top(), S_OK; }
    HRESULT put_Top(int32_t value) override { return m_rect.setTop(value), S_OK; }
    HRESULT get_Width(int32_t *out) override { return *out = m_rect.width(), S_OK; }
    HRESULT put_Width(int32_t value) override { return m_rect.setWidth(value), S_OK; }
    HRESULT get_Height(int32_t *out) override { return *out = m_rect.height(), S_OK; }
    HRESULT put_Height(int32_t value) override { return m_rect.setHeight(value), S_OK; }
    HRESULT get_Value(int32_t *out) override { return *out = m_value, S_OK; }
    HRESULT put_Value(int32_t value) override { return m_value = value, S_OK; }

private:
    QRect m_rect { 0, 0, 1, 20 };
    int32_t m_value = 500;
    bool m_visible = false;
};
