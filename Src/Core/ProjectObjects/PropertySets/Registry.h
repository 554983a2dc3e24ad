#pragma once
#include "Core/ProjectObjects/PropertySets/Custom.h"

namespace Brantex {

// The types of property sets by name, without case: those of the system and those that packages define. Filled while the core and its
// packages start.
namespace TMwPropertySetTypeRegistry {
// The first type of a name stays, but for one that its package defines anew.
void RegisterPropertySetClass(const TClass& type);
void RegisterUserPropertySet(const TUserPropertySetDef& definition);

std::vector<std::string> GetPropertySetTypeNames();                                  // in the order of registration
std::shared_ptr<TMwPropertySetObject> CreatePropertySet(std::string_view typeName);  // null when there is none
const TUserPropertySetDef* FindUserPropertySetDef(std::string_view typeName);        // null also for a type of the system
}  // namespace TMwPropertySetTypeRegistry

// What an editor offers: the property sets of the open project, only those of the names in a comma-separated text unless it is empty. None
// outside an editor host.
std::vector<std::shared_ptr<TMwPropertySetObject>> GetPropertySets(const std::string& names);

void RegisterPropertySetTypes();  // those of the system, also for project files

}  // namespace Brantex
