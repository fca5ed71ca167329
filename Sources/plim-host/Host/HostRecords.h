#pragma once

#include "PlimCore/Person/PlimNeeds.h"
#include "PlimCore/Records/AgentDeeds.h"
#include "PlimCore/Records/CardAnswers.h"
#include "PlimHost/Person/CommentFile.h"
#include "PlimHost/Person/ListFile.h"
#include "PlimHost/Review/ReviewDevices.h"
#include "PlimHost/Review/ReviewInbox.h"
#include "PlimHost/Shell/RecipeDisk.h"
#include "PlimMCP/Acting/TrailDoor.h"
#include "PlimMCP/Calls/CallKeeper.h"
#include "PlimMCP/Comments/CommentShelf.h"
#include "PlimTrails/TrailFolder.h"
#include "plim-host/Host/Capability.h"
#include "plim-host/Host/Ground.h"
#include "plim-host/Loop/HostHistory.h"

namespace plim_host {

/// What is kept from run to run: the histories that the person reads, their comments, and what agents leave for later.
/// Each writer ends before its book, which it reads for the last time then.
struct HostRecords : Capability {
  HostRecords(const Ground& ground, const PlimCore::SecretFilter& filter);

  void equip(PlimMCP::RunnerServices& tools) override;
  /// For the host's loop.
  HostHistory history();

  const ListFile<PlimCore::AgentDeed> deedsFile;
  PlimCore::AgentDeeds deeds;
  ListWriter<PlimCore::AgentDeed> deedsWriter{deedsFile, [this] { return deeds.all(); }, 5};

  const ListFile<PlimCore::CardAnswer> cardsFile;
  PlimCore::CardAnswers cards;
  ListWriter<PlimCore::CardAnswer> cardsWriter{cardsFile, [this] { return cards.all(); }};

  const ListFile<PlimCore::PlimNeed> needsFile;
  PlimCore::PlimNeeds needs;

  CommentFile comments;
  PlimMCP::CommentShelf commentShelf{comments.board(),
                                     [this](const std::string& name) { return comments.picture(name); }};
  ReviewComments reviewComments;
  ReviewDevices reviewDevices;
  ReviewInbox reviewInbox;

  RecipeDisk recipes;
  PlimTrails::TrailFolder trailFolder;
  PlimMCP::TrailDoor trails;
  PlimMCP::CallKeeper calls;
};

}  // namespace plim_host
