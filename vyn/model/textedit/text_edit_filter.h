#pragma once
#include "core/text/text_edit_filter.h"

/// Hears that the user edits text. A document answers it among its services when its windows care.
struct ITextEditEvents : IUnknown {
    virtual HRESULT onTextEditEntered() = 0;
    virtual HRESULT onTextEdited() = 0;
    virtual HRESULT onTextEditLeft() = 0;
};
Z_IID(ITextEditEvents, "DBC3761B-251F-44C8-9202-874A9D4084A1")

/// Edits the text of a shape on a slide.
class VynTextEditFilter : public drawing::KTextEditFilter {
public:
    HRESULT OnCommand(const GUID *group, ULONG id, ULONG option, void *data) override;
    void onEnterTextEdit() override;
    void onLeaveTextEdit() override;
    void onTextEditNotyfy() override;
    /// Marks a plain text box that is left without text: idle time removes it.
    HRESULT leaveFilter(int selectShape, int *out1, int *out2) override;
    QString contextMenu() const override;

protected:
    ~VynTextEditFilter() override = default;
    std::unique_ptr<QMimeData> copyOf(const TxBeanGCPRange &range) const override;
    bool removeDragged(IKTextRange *range) override;

private:
    zbase::tv_stdptr<ITextEditEvents> listener() const;
};
