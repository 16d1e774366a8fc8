#pragma once
#include "core/api/picture_format.h"
#include "core/drawing/picture_colors.h"
#include "vyn/automation/shapes/formats/effect_formats.h"

#include <QRectF>

/// Null without one. Parts of charts and their kind show pictures as their fill.
drawing::Fill pictureOf(FormatItem &item);
bool setPictureOf(FormatItem &item, const drawing::Fill &picture);

/// How pictures are cropped and coloured. Shapes without a picture are passed over.
class KVynPictureFormat : public KFormatObject<oldapi::ZavPictureFormat>, public IZavPictureFmtEx {
    Z_MAP_BEGIN(KVynPictureFormat)
    Z_ITEM(oldapi::ZavPictureFormat)
    Z_ITEM(IKCoreObject)
    Z_ITEM(IZavPictureFmtEx)
    Z_MAP_END
public:
    MEMBERS_OF_ZavPictureFormat

    HRESULT Compress(double dpi, bool deleteCropped) override;
    HRESULT ResetCrop() override;
    HRESULT ResetColors() override;
    HRESULT HasLargeCompressiblePicture(int32_t *has) override;
    QImage GetImage() override;
    HRESULT Set_PicFrame(const QImage &framed) override;

protected:
    const char *apiName() const override { return "KPictureFormatBase"; }

private:
    template <class T, class Get>
    HRESULT readEffects(T *result, Get &&get);
    /// change: (drawing::Effects &)
    template <class Change, class... T>
    HRESULT changeEffects(const char *method, Change &&change, const T &...arguments);
};

/// Where a picture and the shape that shows a part of it lie.
class KVynCrop : public KFormatObject<oldapi::ZavCrop> {
    Z_MAP_BEGIN(KVynCrop)
    Z_ITEM(oldapi::ZavCrop)
    Z_ITEM(IKCoreObject)
    Z_MAP_END
public:
    MEMBERS_OF_ZavCrop

protected:
    const char *apiName() const override { return "KCropBase"; }
};

