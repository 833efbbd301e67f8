// The probe's settings screen: plain elements and hooks, a key that is saved while it is typed, and speech models.
const { createElement: h, useCallback, useEffect, useState } = require('react')

/**
 * Registers and removes the push handler, so both calls must use the same key.
 */
const PUSH_KEY = 'ProbeModels'
/**
 * Each name is compared with the ids from `modelLists` and also ends the download link.
 */
const OFFERED_MODELS = ['tiny.bin', 'large.bin']

exports.default = function ProbeScreen(props) {
  const { pluginManifest, lang, isDark } = props
  return h(
    'div',
    null,
    h('h2', null, pluginManifest.title),
    h(
      'p',
      null,
      h('small', null, `Version ${pluginManifest.version}, ${lang}, ${isDark ? 'dark' : 'light'}`),
    ),
    h(Settings, props),
    h(Models, props),
  )
}

function Settings({ pluginAPI, pluginConfig = {}, updateData }) {
  const [modelBaseUrl, setModelBaseUrl] = useState(pluginConfig.modelBaseUrl ?? '')
  const save = (event) => {
    event.preventDefault()
    // The spread keeps the other settings, and the typed address replaces the stored one because
    // it comes last.
    updateData({ ...pluginConfig, modelBaseUrl })
  }
  return h(
    'form',
    { onSubmit: save },
    h(
      'label',
      null,
      'API key',
      h('input', {
        type: 'password',
        defaultValue: pluginConfig.apiKey,
        // Saves at each keystroke, without the form's button. The input is uncontrolled, so a new
        // `pluginConfig` doesn't overwrite what is being typed.
        onChange: (event) => pluginAPI.plugin.setConfig({ apiKey: event.target.value }),
      }),
    ),
    h(
      'label',
      null,
      'Model server',
      h('input', { value: modelBaseUrl, onChange: (event) => setModelBaseUrl(event.target.value) }),
    ),
    h('button', { type: 'submit' }, 'Save'),
  )
}

function Models({ preload, pluginAPI, pluginConfig }) {
  const [{ folder, models }, setListing] = useState({ models: [] })
  const [downloads, setDownloads] = useState({})
  const [failure, setFailure] = useState('')
  // Merges changes into a model's entry: `{ taskId }` followed by a progress message keeps the
  // task id that `cancel` needs. With undefined as the changes, the entry becomes undefined and
  // the model no longer counts as downloading.
  const changeDownload = useCallback(
    (value, changes) =>
      setDownloads((all) => ({ ...all, [value]: changes && { ...all[value], ...changes } })),
    [],
  )
  // Marks the offered models by what the plugin finds: if it lists just "tiny.bin", "large.bin" is
  // shown as missing. On failure the former listing stays.
  const refresh = useCallback(async () => {
    const reply = await pluginAPI.plugin.exec('modelLists', { needAgent: false })
    if (!reply.success) return setFailure(reply.error.message)
    const present = reply.data.models.map(({ id }) => id)
    setListing({
      folder: (await preload.plugin.getWhisperModelPath()).data,
      models: OFFERED_MODELS.map((value) => ({ value, installed: present.includes(value) })),
    })
  }, [preload, pluginAPI])

  // The callbacks are memoized so that a render alone doesn't register the handler anew.
  useEffect(() => {
    refresh()
    preload.handleMessage((_event, { type, data }) => {
      if (!type.startsWith('model-download:')) return
      if (type === 'model-download:progress') return changeDownload(data.modelValue, data)
      // Any download message other than progress ends the download, with or without an error, so
      // the folder is read again.
      changeDownload(data.modelValue, undefined)
      setFailure(data.error ?? '')
      refresh()
    }, PUSH_KEY)
    return () => preload.removeHandler(PUSH_KEY)
  }, [preload, refresh, changeDownload])

  // Shows the error of a reply, or clears the former one on success, and hands the reply on.
  async function run(request) {
    const reply = await request
    setFailure(reply.error?.message ?? '')
    return reply
  }

  async function download(value) {
    const downloadLink = `${pluginConfig?.modelBaseUrl}/${value}`
    const { taskId } = await run(preload.plugin.downloadWhisperModel({ value, downloadLink }))
    // Without a task id nothing has started, so the row keeps its "Download" button.
    if (taskId) changeDownload(value, { taskId })
  }

  async function cancel(value) {
    await run(preload.plugin.cancelWhisperModelDownload(downloads[value].taskId, value))
    changeDownload(value, undefined)
  }

  async function chooseFolder() {
    const { path } = await pluginAPI.file.openFolder()
    // Stops when no folder was chosen or the move failed, so the setting changes only after the
    // models have moved.
    if (!path || !(await run(preload.plugin.moveWhisperModels(path))).success) return
    await pluginAPI.setting.changeSetting('whisper', { path })
    await refresh()
  }

  function actionsOf({ value, installed }) {
    const button = (label, onClick) => h('button', { type: 'button', onClick }, label)
    // A running download takes precedence over the installed state.
    if (downloads[value]) {
      const { total, percentage } = downloads[value]
      // Without a total the bar gets no value, which the browser shows as indeterminate.
      return [
        h('progress', { max: 100, value: total ? percentage : undefined }),
        button('Cancel', () => cancel(value)),
      ]
    }
    if (installed)
      return [button('Delete', () => run(preload.plugin.deleteWhisperModel(value)).then(refresh))]
    return [button('Download', () => download(value))]
  }

  // The actions are spread into separate arguments and need no keys, unlike the rows, which React
  // gets as an array.
  const rows = models.map((model) =>
    h(
      'tr',
      { key: model.value },
      h('td', null, model.value),
      h('td', null, model.installed ? 'Present' : 'Missing'),
      h('td', null, ...actionsOf(model)),
    ),
  )
  return h(
    'section',
    null,
    h('h3', null, 'Models'),
    pluginConfig?.modelBaseUrl && h('p', null, `Models come from ${pluginConfig.modelBaseUrl}`),
    h(
      'table',
      null,
      h('thead', null, h('tr', null, h('th', null, 'Model'), h('th', null, 'State'), h('th'))),
      h('tbody', null, rows),
    ),
    failure && h('p', { role: 'alert' }, failure),
    h('p', null, h('code', null, folder)),
    h('button', { type: 'button', onClick: chooseFolder }, 'Move to another folder'),
  )
}
