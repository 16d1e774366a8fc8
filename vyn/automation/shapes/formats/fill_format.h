#pragma once
#include "core/api/fill_format.h"
#include "vyn/api/framework/property.h"
#include "vyn/automation/shapes/formats/effect_formats.h"

struct IKPictureStore;

/// The inside of shapes or letters.
class KVynFillFormat : public KFormatObject<vynoldapi::FillFormat>, public IZavFillFormatEx {
    Z_MAP_BEGIN(KVynFillFormat)
    Z_ITEM(vynoldapi::FillFormat)
    Z_ITEM(oldapi::ZavFillFormat)
    Z_ITEM(IKCoreObject)
    Z_ITEM(IZavFillFormatEx)
    Z_MAP_END
public:
    MEMBERS_OF_FillFormat
    MEMBERS_OF_ZavFillFormat

    HRESULT SetFill(const drawing::Fill &fill) override;
    HRESULT GetFill(drawing::Fill *fill) override { return readPart(fill); }
    HRESULT SetFillType(int type) override;
    HRESULT RemoveFill() override { return SetFill({}); }
    HRESULT SetGradientDirection(int direction) override;
    HRESULT GetGradientDirection(int *direction) override;
    HRESULT SetGradientType(int type) override;
    int GetGradientType() override;
    HRESULT SetGradientAngle(double degrees) override;
    double GetGradientAngle() override;
    HRESULT SetAngleScaled(bool scaled) override;
    HRESULT SetBlipFillRect(const QMargins &insets) override;
    QMargins GetBlipFillRect() override;
    HRESULT SetTextureMirrorType(int type) override;
    int GetTextureMirrorType() override;
    HRESULT GetBlipAtom(IKBlipAtom **blip) override;
    HRESULT SetPictureBlip(IKBlipAtom *blip) override;
    HRESULT SetTextureBlip(IKBlipAtom *blip) override;
    HRESULT CopyFill(IZavFillFormatEx *source) override;
    HRESULT LockPictAspectRatio(bool lock) override;
    HRESULT GetLockPictAspectRatio(bool *locked) override;
    HRESULT get_Transparency2(float *transparency) override;
    HRESULT put_Transparency2(float transparency) override;

protected:
    const char *apiName() const override { return "KFillFormatBase"; }
    /// How large scripts may make a tile, as a part of its picture's size.
    virtual double largestTile() const { return 1; }

private:
    /// Changes fills of that type and leaves all others alone.
    template <class Change, class T>
    HRESULT changeFill(const char *method, drawing::FillType type, Change &&change, const T &argument);
    template <class Change, class... Arguments>
    HRESULT replaceFill(const char *method, Change &&change, const Arguments &...arguments);
    HRESULT setBlip(const char *method, IKBlipAtom *blip, bool tiled);
    IKPictureStore *pictures();
    HRESULT loadBlipFromFile(const QString &path, drawing::BlipAtomPtr &blip);
};

// Directions of gradients as galleries number them: 0 to 7 linear, 8 to 12 from corners and centre, -2 none of them.
int gradientAngleToDirection(const drawing::Fill &fill);
/// False for a direction that doesn't exist.
bool setGradientDirection(drawing::Fill &fill, int direction);
