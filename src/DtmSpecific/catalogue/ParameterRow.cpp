/*
 * Turns the value lists of the catalogue into the choices of enum and bit enum parameters. Both
 * public AddEntries functions hand their parameter's name and a kind to one shared template, which
 * works out two text keys per entry through GetKey and passes them back to a callback that adds
 * them to the parameter. Entries are added in list order, so that order decides the order of the
 * choices.
 */
#include "DtmSpecific/catalogue/ParameterRow.h"

#include "DeviceModel/parameters/BitEnumParameter.h"
#include "foundation/Conversions.h"

namespace Catalogue {

namespace {

template <class Add>
void AddEntries(std::u16string_view name, std::u16string_view kind, const Values& values, Add&& add) {
    for (const Entry& entry : values.entries) {
        // Value 0 of actuator_type gives the stem "actuator_type_0_Enum", to which "Descr" or
        // "Help" is added.
        const std::u16string stem =
            std::u16string(name) + u"_" + CConversions::to_string(entry.value) + std::u16string(kind);
        // An entry's own help wins; the list's help counts only where the entry refers to it.
        const TextKey& help = entry.help.source == TextKey::Source::List ? values.help : entry.help;
        std::u16string descriptionKey = GetKey(entry.description, stem + u"Descr");
        // Needs the finished description key, because HelpedText extends it: "degF" becomes
        // "degF_help".
        std::u16string helpKey = GetKey(help, stem + u"Help", descriptionKey);
        add(entry.value, std::move(descriptionKey), std::move(helpKey));
    }
}

}  // namespace

// A written key is returned unchanged. This also holds for a source of List, which ends up here
// when the list names no help either.
std::u16string GetKey(const TextKey& key, std::u16string_view byName, std::u16string_view helpedKey) {
    switch (key.source) {
        case TextKey::Source::Name:
            return std::u16string(byName);
        case TextKey::Source::HelpedText:
            return std::u16string(helpedKey) + u"_help";
        default:
            return std::u16string(key.written);
    }
}

void AddEntries(CEnumParameter& parameter, const Values& values) {
    AddEntries(parameter.GetName(), u"_Enum", values,
               [&](uint32_t value, std::u16string descriptionKey, std::u16string helpKey) {
                   parameter.AddEnumValue(value, std::move(descriptionKey), std::move(helpKey));
               });
}

// The kind is part of the keys, so changing a parameter from Enum8 to BitEnum8 also changes its
// keys built by name.
void AddEntries(CBitEnumParameter& parameter, const Values& values) {
    AddEntries(parameter.GetName(), u"_BitEnum", values,
               [&](uint32_t mask, std::u16string descriptionKey, std::u16string helpKey) {
                   parameter.AddBitEnumValue(mask, std::move(descriptionKey), std::move(helpKey));
               });
}

}  // namespace Catalogue
