#pragma once
#include "Forms/PropertyPage.h"

namespace Brantex {

class TMwBaseUserAction;
class TMwUserOptionsObject;

// The pages of what packages define: those that a package brings, or else one with all properties. A package says its pages in the words of
// the page model (Page.h), an element for each control:
//
//   <controls>
//     <heading caption="What to pack"/>
//     <property name="Folder"/>                                       as its definition has it
//     <dropdown name="cboLevel" caption="Compression" property="Level" items="fast|small"/>
//     <panel name="pnlMore"> ... </panel>
//   </controls>
//
// Its scripts get "Page", whose members are the controls by name: Page.cboLevel.Value, .Enabled, .Visible, .Caption, .AddItem(text). "Validate"
// says what is wrong with Page.AddError("cboLevel", text). The events of a control are "OnClick" and "OnChange", "OnExit" when a field is left,
// and "OnKeyPress" for each letter that is typed: the script may put another one into Key, or none.
std::vector<std::unique_ptr<TPropertyPage>> NewDefinedPages(TMwBaseUserAction& action);
std::vector<std::unique_ptr<TOptionPage>> NewDefinedPages(TMwUserOptionsObject& options);

}  // namespace Brantex
