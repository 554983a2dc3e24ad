#include "Core/ExpressionExpander.h"
namespace Brantex::TExpressionExpander {
std::string ExpandExpression(const std::shared_ptr<IMwProject>&, const PVariableNameSpace&, const std::string& t, bool) { return t; }
std::string ExpandExpression(const std::shared_ptr<IMwProject>&, const PVariableNameSpace&, const std::string& t, IVariableAntiRecursion&, bool) { return t; }
std::string ExpandExpressionDefault(const std::shared_ptr<IMwProject>&, const PVariableNameSpace&, const std::string& t, bool) { return t; }
std::string ExpandExpressionDefault(const std::shared_ptr<IMwProject>&, const PVariableNameSpace&, const std::string& t, IVariableAntiRecursion&, bool) { return t; }
std::string SafeExpandExpression(const std::shared_ptr<IMwProject>&, const PVariableNameSpace&, const std::string& t, bool) { return t; }
std::string SafeExpandExpression(const std::shared_ptr<IMwProject>&, const PVariableNameSpace&, const std::string& t, IVariableAntiRecursion&, bool) { return t; }
}
