#include "layout/objects/image_obj.h"

#include "layout/objects/drawing.h"
#include "layout/resources/image_manifest.h"
#include "zyk/kprintf.h"

namespace mv {

void ImageObj::setImage(const u8 digest[32]) {
    if (bytes32_equal(digest, _imageId)) return;
    std::memcpy(_imageId, digest, sizeof _imageId);
    invalidate();
}

void ImageObj::onEvent(const LayoutEvent& event) {
    if (event.kind == LayoutEvent::IMAGE && event.concerns(_imageId)) invalidate();
}

void ImageObj::draw(const Rect&) {
    const DrawScope scope(rect);
    const BitmapImage* const image = ImageManifest::findImage(_imageId);
    if (!image) return Graphics::fillRect(rect, Colour::BLACK);
    if (image->isRGBA32) Graphics::setAlphaBlendMode(BLEND_COMPOSITE);  // it may lie over video
    drawImage(*image, rect);
}

// ---- Reports

NodeInfo* ImageObj::getProperties() {
    fillInfo(&_info);
    std::memcpy(_info.imageId, _imageId, sizeof _imageId);
    return &_info;
}

void ImageObj::Info::writeJson(JsonWriter& writer) const {
    char text[65];
    writer.beginObject("props");
    writer.writeString("image", hex_encode32(imageId, text));
    writer.endObject();
}

void ImageObj::dump() const {
    char text[65];
    GraphicsNode::dump();
    kprintf("image:    %s\n", hex_encode32(_imageId, text));
}

}  // namespace mv
