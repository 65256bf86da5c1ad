// Edits the first 30 rasters from a text of the object language, and tells the console of each step:
//     object Resolution("1080P_60") { hsyncstart = 2010  vsyncpolarity = 0 }
// A raster changes when its object ends, and an output follows when it is next set up. Nothing uses it.
#pragma once
#include "qosl/semantic.h"
#include "sw/standards/raster_std.h"

namespace mv {

class SemResolution : public Semantics {
  public:
    void contextPush() override;
    void assign() override;
    void contextPop() override;

    // The working copy: from a raster, one of its fields, back into a raster.
    void getProperties(const char* resolution);
    void setField(const char* name, const char* value);
    void commitProperties(const char* resolution);
    void print() const;

  private:
    bool inResolution();

    RasterStd record = raster_std_entry(0);
};

}  // namespace mv
