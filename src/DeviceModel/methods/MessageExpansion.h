// Puts the values that a message refers to into its text.
//
// A reference is "%", perhaps a format that isn't used, and a key in braces: "%{0}" is the first of the given
// parameters, as the online data set holds it, "%{count}" the local variable of that name. Values appear as
// people read them. A reference to nothing raises invalid_message_exception.
#pragma once

#include <span>
#include <string>
#include <string_view>
#include <vector>

class ILocalVariableAccess;
struct CMethodEnvironment;

using VariableIds = std::span<const int32_t>;

class CBuiltInEmbedVarBase {
  public:
    CBuiltInEmbedVarBase(const CMethodEnvironment& environment, const ILocalVariableAccess* localVariables,
                         VariableIds variables)
        : environment_(environment),
          localVariables_(localVariables),
          variables_(variables.begin(), variables.end()) {}

    // `readsFromDevice`: every parameter is read before its value is taken.
    std::u16string ExpandMessage(std::u16string_view prompt, bool readsFromDevice = false) const;

  private:
    std::u16string GetText(std::u16string_view key, bool readsFromDevice) const;
    std::u16string GetParameterText(size_t index, bool readsFromDevice) const;

    const CMethodEnvironment& environment_;
    const ILocalVariableAccess* localVariables_;
    std::vector<int32_t> variables_;
};
