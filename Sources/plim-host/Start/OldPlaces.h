#pragma once

namespace plim_host {

/// Moves what an earlier build left in the person's folders Library and Applications to where plim keeps it now. Each
/// moves whole or stays, and a link is left in its place: clients read the token there, and browsers the extension.
/// Nothing moves while another host works with it. Before anything asks for plim's folder.
void moveOldPlaces();

}  // namespace plim_host
