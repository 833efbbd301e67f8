// A second module: after an update it must be as new as the main one.
module.exports = require('./manifest.json').version
