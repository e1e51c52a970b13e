#include "foundation/DefaultErrorTexts.h"

#include <string_view>

namespace {

constexpr struct {
    uint16_t code;
    std::u16string_view text;
} kTexts[] = {
    {512, u"Not specified"},
    {513, u"Invalid index"},
    {514, u"Invalid conversion"},
    {515, u"Out of memory"},
    {516, u"Unknown error"},
    {517, u"Internal implementation error"},
    {518, u"Invalid state transition"},
    {519, u"Missing Resource"},
    {520, u"Language is not supported"},
    {521, u"Missing Registry Entry"},
    {522, u"Stream error"},
    {523, u"Invalid Key"},
    {524, u"Item was not found in the collection"},
    {525, u"Operation rejected by the state machine"},
    {526, u"Invalid XML format"},
    {527, u"FDT schema path is not available"},
    {528, u"Class is not initialized"},
    {529, u"DataSet is locked"},
    {530, u"Function not found"},
    {531, u"Not supported"},
    {532, u"Function does not support an ActiveX control"},
    {533, u"Function does not support documentation"},
    {534, u"Failed to create a COM object"},
    {535, u"The ActiveX ProgId is not valid"},
    {536, u"No protocols available"},
    {537, u"DTM has open view(s)"},
    {538, u"DTM is busy"},
    {539, u"DTM is not found in the topology"},
    {540, u"Requested interface is not supported"},
    {541, u"The parameter document was not accepted"},
    {542, u"Invalid Communication Pointer"},
    {543, u"Cannot create object"},
    {544, u"Failed to create thread"},
    {545, u"Missing attribute in XML"},
    {546, u"Invalid communication reference"},
    {547, u"InvokeId was modified"},
    {548, u"Interface cannot be registered to the global interface table"},
    {549, u"Caught COM wrapper exception"},
    {550, u"Caught standard C++ exception"},
    {551, u"Invalid function argument"},
    {552, u"Expected XML element not found"},
    {553, u"Type mismatch"},
    {554, u"Unknown type"},
    {555, u"Invalid communication data"},
    {556, u"Requested information is not available"},
    {557, u"Protocol is not supported"},
    {558, u"Invalid XPath"},
    {559, u"Tag contains an invalid character"},
    {560, u"Unknown Parameter"},
    {561, u"DataSet cannot be locked"},
    {562, u"DataSet cannot be unlocked. Please ask the administrator to clean up the database."},
    {563, u"FDT communication error"},
    {564, u"DPV1 error code"},
    {565, u"Timeout"},
    {566, u"Connection aborted"},
    {567, u"Request denied"},
    {568, u"No response available"},
    {569, u"Channel parameters not accepted"},
    {570, u"No job found for request"},
    {571, u"Unsupported FDT version"},
    {572, u"Missing File"},
    {573, u"Schema version error"},
    {574, u"Protocol specific schema not found"},
    {575, u"Device type not supported"},
    {576, u"Channel scan operation failed"},
    {577, u"Channel is protected and cannot be modified"},
    {578, u"No connection is established"},
    {579, u"Unexpected response received"},
    {580, u"Insufficient COM marshaling"},
    {581, u"The file content is unexpected"},
    {582, u"The requested channel object was not found"},
    {583, u"Call to Frame Application returned an error or was not accepted"},
    {584, u"Unknown exported variable detected in parameters document"},
    {585, u"Permission not granted due to user level"},
};

}  // namespace

CDefaultErrorTextsImpl::CDefaultErrorTextsImpl() {
    for (const auto& [code, text] : kTexts)
        texts_.emplace(code, text);
}

void CDefaultErrorTextsImpl::SetText(uint16_t code, std::u16string text) {
    texts_[code] = std::move(text);
}

std::u16string CDefaultErrorTextsImpl::GetText(uint16_t code) const {
    const auto found = texts_.find(code);
    return found == texts_.end() ? u"_not_found_" : found->second;
}
