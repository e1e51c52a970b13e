// The documentation of a DTM as an HTML page.
#pragma once

#include <string>
#include <string_view>

// A table for each list of the document, below its headings.
std::string MakePage(std::u16string_view title, std::u16string_view documentation);
