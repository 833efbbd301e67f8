/*
 * Lays out a page of exercises, with its figures, a bar chart of topics, the questions themselves
 * and a donut of question types. One list, `items`, feeds the figures, both charts, the question
 * cards and the button that submits the page, so they agree on which questions the page has. What
 * the learner types does not pass through here: the `submit` rest carries `answers` and the submit
 * callback down to both kinds of button.
 */
import { Brain } from 'lucide-react'
import { getPracticeTypeLabel } from '../../pages/labels'
import { countValues, getNodeMap, joinTitles } from '../../pages/page-values'
import { Heading, PageBody } from '../blocks/layout'
import { NearList } from '../blocks/near-list'
import { BarPlace, DonutPlace } from '../charts/chart-places'
import { countCompleted, getListedPractice } from '../page-data'
import type { WikiPageViewProps } from '../view-props'
import css from '../views.module.css'
import { PracticeSectionPanel } from './practice-section-panel'
import { Question } from './question'
import { SubmitPage } from './submit-buttons'

const MAX_BARS = 8
const QUESTION_HEIGHT = 320
const SECTION_HEIGHT = 160

export function PracticePackView({
  page,
  intro,
  sections,
  knowledgeNodes,
  practiceItems,
  ...submit
}: WikiPageViewProps) {
  const { pageId } = page
  const items = getListedPractice(page, practiceItems)
  const nodes = getNodeMap(knowledgeNodes)
  // Counts how many questions touch each node: questions with the ids [a, b] and [a] give a → 2
  // and b → 1.
  const coverage = countValues(items.flatMap(({ knowledgeNodeIds }) => knowledgeNodeIds))
  // An id without a node has no title to show, so it gets no bar, yet it still counts in
  // `coverage.size`. The cut to `MAX_BARS` comes after this step, so such ids don't use up a place
  // in the chart.
  const bars = [...coverage].flatMap(([nodeId, count]) => {
    const node = nodes.get(nodeId)
    return node ? { label: node.title, count } : []
  })
  // Counts labels instead of codes, so types that share a label also share a slice.
  const types = [...countValues(items.map(({ practiceType }) => getPracticeTypeLabel(practiceType)))]
  return (
    <PageBody
      intro={intro}
      hint={{
        icon: Brain,
        title: '使用建议',
        text: '先作答再提交评审。评审完成后，结果会回写到知识点掌握度和复习路线，形成下一轮训练依据。',
      }}
      metrics={[
        { label: '训练题目', value: items.length, tone: 'default' },
        { label: '覆盖知识点', value: coverage.size, tone: 'success' },
        { label: '已回收', value: `${countCompleted(items)}/${items.length}`, tone: 'warning' },
      ]}
      action={<SubmitPage items={items} pageId={pageId} {...submit} />}
    >
      <div className={css.columns}>
        <div>
          <Heading>知识点覆盖</Heading>
          <BarPlace bars={bars.slice(0, MAX_BARS)} unit="题目数" />
          <NearList
            items={items}
            keyOf={({ practiceId }) => practiceId}
            itemHeight={QUESTION_HEIGHT}
            hasFields
          >
            {(item, index) => (
              <Question
                item={item}
                number={index + 1}
                topic={joinTitles(item.knowledgeNodeIds, nodes)}
                pageId={pageId}
                {...submit}
              />
            )}
          </NearList>
        </div>
        <aside>
          <Heading>题型分布</Heading>
          <DonutPlace slices={types.map(([label, count]) => ({ label, count }))} />
          <Heading>说明</Heading>
          <p>训练页会记录最近一次作答、AI 评审结果和掌握度判断。复习路线页会根据这些结果展示当前阶段进度。</p>
        </aside>
      </div>
      {sections.length > 0 && (
        <div>
          <NearList items={sections} keyOf={({ id }) => id} itemHeight={SECTION_HEIGHT}>
            {(section, index) => <PracticeSectionPanel section={section} index={index} />}
          </NearList>
        </div>
      )}
    </PageBody>
  )
}
