// Must not compile: "partial_stroke_travel" is short of its "_var".
#include "DtmSpecific/ParameterCatalogue.h"

int32_t FindSetting() {
    return Catalogue::ParameterId(u"partial_stroke_travel");
}
